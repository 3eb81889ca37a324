import * as v from 'valibot';
import { listOf, type Shape } from '../../core/json.ts';

/** One of several codes; anything else is the usual one. */
export const oneOf = <const Code extends string>(codes: readonly Code[], usual: NoInfer<Code>) =>
  v.fallback(v.picklist(codes), usual);

/** Those of the codes that are stored, in the order of the codes. */
export const someOf = <const Code extends string>(codes: readonly Code[]) =>
  v.fallback(
    v.pipe(
      v.array(v.unknown()),
      v.transform((stored) => codes.filter((code) => stored.includes(code))),
    ),
    [],
  );

/** Texts without the blanks around them, and without those that are empty or too long. */
export const textsUpTo = (longest: number) => listOf(v.pipe(v.string(), v.trim(), v.nonEmpty(), v.maxLength(longest)));

/** What a trade keeps for each of its product categories: the kind of service, and what else holds for it. */
export function serviceCategories<const Type extends string, Flags>(types: readonly Type[], flags: Shape<Flags>) {
  const category = v.object({ type: v.fallback(v.nullable(v.picklist(types)), null), flags });
  type Category = v.InferOutput<typeof category>;
  return v.fallback(
    v.pipe(
      v.record(v.string(), v.unknown()),
      v.transform((stored) => {
        const categories: Record<string, Category> = {};
        for (const name of Object.keys(stored).filter(Boolean).sort()) {
          const read = v.safeParse(category, stored[name]);
          if (read.success) categories[name] = read.output;
        }
        return categories;
      }),
    ),
    {},
  );
}
