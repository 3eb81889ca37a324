import type { TableDefinition } from './table.ts';

type Table = Pick<TableDefinition, 'merge' | 'columns' | 'syncKey'>;

/** Of all columns these alone say nothing of the row: whoever changes something writes them. */
const stamps = ['updated_at', 'version'];

/** The parts of a table's rows, each as its columns. None where the latest version of a row counts as a whole. */
export function rowParts({ merge, columns, syncKey = [] }: Table): readonly (readonly string[])[] {
  if (!merge?.parts) return [];
  const { together = [] } = merge.parts;
  const alone = Object.keys(columns).filter(
    (column) => ![...stamps, ...syncKey].includes(column) && !together.some((part) => part.includes(column)),
  );
  return [...together, ...alone.map((column) => [column])];
}

/**
 * SQL for the columns of all parts in which NEW differs from OLD, one a line: whoever reads them may group them in another
 * way. Of JSON it names the keys, such as "details_json.km", and the column itself where it held something else than an
 * object.
 */
export function changedPartsSql(table: Table): string {
  const byKey = table.merge?.parts?.byKey ?? [];
  const names = rowParts(table).map((columns) => {
    const [first = ''] = columns;
    const isChanged = columns.map((column) => `OLD."${column}" IS NOT NEW."${column}"`).join(' OR ');
    return `iif(${isChanged}, ${byKey.includes(first) ? changedKeysSql(first) : `'${columns.join('\n')}\n'`}, '')`;
  });
  return names.join(' || ');
}

/** Sorted, not joined: that would look at each key as often as there are keys. */
const changedKeysSql = (column: string): string =>
  `iif(${isObjectSql(`OLD."${column}"`)} AND ${isObjectSql(`NEW."${column}"`)},
    (SELECT coalesce(group_concat('${column}.' || key || '\n', ''), '') FROM (
       SELECT key FROM (
         SELECT key, type, value FROM json_each(OLD."${column}")
         UNION ALL SELECT key, type, value FROM json_each(NEW."${column}"))
       GROUP BY key HAVING count(*) = 1 OR min(type) <> max(type) OR min(value) <> max(value))), '${column}\n')`;

/** A damaged text is none: it must be possible to write over it. */
const isObjectSql = (value: string): string => `iif(json_valid(${value}), json_type(${value}), '') = 'object'`;
