import { type ChangeEvent, useEffect, useRef, useState } from 'react';

type Problems<Values> = { [Name in keyof Values]?: string | undefined };

/**
 * The texts of a form. What is wrong with them shows only after the first try to save, so that nobody is told off for
 * a field not yet reached.
 */
export function useFields<Values extends Record<string, string>>(
  initial: Values,
  check: (values: Values) => Problems<Values>,
) {
  const [values, setValues] = useState(initial);
  const [tries, setTries] = useState(0);
  const problems = check(values);
  const form = useRef<HTMLFormElement>(null);

  useEffect(() => {
    // The button may stand far below the field that keeps it from working.
    if (tries > 0) form.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus();
  }, [tries]);

  const change = (name: keyof Values, text: string) => setValues((current) => ({ ...current, [name]: text }));
  /** What a text field needs to belong to the form. */
  const field = (name: keyof Values, hint?: string) => {
    const problem = tries > 0 ? problems[name] : undefined;
    return {
      value: values[name],
      onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => change(name, event.target.value),
      error: problem !== undefined,
      helperText: problem ?? hint,
    };
  };
  /** True when everything is right; otherwise the form says what isn't, and goes there. */
  const validate = (): boolean => {
    setTries((count) => count + 1);
    return Object.values(problems).every((problem) => problem === undefined);
  };
  return { form, values, change, field, validate };
}
