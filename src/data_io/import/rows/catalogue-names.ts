import { writeAuditLog } from '../../../core/audit.ts';
import { insertRow } from '../../../core/database/rows.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import type { Row } from '../../../core/schema/contract.ts';
import { nowIso } from '../../../core/time.ts';
import { type Cell, CellProblem, parseText } from './cell-parsers.ts';
import { newImportedId } from './imported-ids.ts';

export type Unit = Pick<Row<'units'>, 'code' | 'name' | 'fractional'> & { id: string | null };
export interface Category {
  /** Null until it is saved. */
  id: string | null;
  name: string;
}

const otherUnitNames = new Map([
  ['kilo', 'kg'],
  ['buah', 'pcs'],
]);

/** New units in which a part of one makes sense; all others are counted. */
const measures = ['kg', 'l', 'ltr', 'liter', 'm', 'mtr', 'meter'];

/** The categories and units that a file names. Those that are new get their id when the first of their rows is saved. */
export class CatalogueNames {
  private readonly categories: Category[];
  private readonly units: Unit[];

  constructor(private readonly context: RequestContext) {
    const { database } = context;
    this.categories = database.selectAll<Category>(
      'SELECT id, name FROM categories WHERE deleted_at IS NULL ORDER BY created_at, id',
    );
    this.units = database.selectAll<Unit>(
      'SELECT id, code, name, fractional FROM units WHERE deleted_at IS NULL ORDER BY created_at, id',
    );
  }

  /** Reads the cell of a category. */
  category = (cell: Cell): Category => {
    const name = parseText(cell, 60) ?? '';
    const isIt = (category: Category) => isSameName(category.name, name);
    return this.categories.find(isIt) ?? added(this.categories, { id: null, name });
  };

  /** Reads the cell of a unit, which goes by its code or its name. */
  unit = (cell: Cell): Unit => {
    const name = parseText(cell, 40) ?? '';
    const code = otherUnitNames.get(name.toLowerCase()) ?? name.toLowerCase();
    const known =
      this.units.find((unit) => isSameName(unit.code, code)) ?? this.units.find((unit) => isSameName(unit.name, name));
    if (known) return known;
    if (code.length > 10) throw new CellProblem(`kode satuan maksimal 10 karakter: "${name}"`);
    return added(this.units, { id: null, code, name, fractional: measures.includes(code) ? 1 : 0 });
  };

  categoryOfId = (id: string | null): Category | null => ofId(this.categories, id);
  unitOfId = (id: string | null): Unit | null => ofId(this.units, id);

  /** What new goods are counted in when the file doesn't say. */
  get usualUnit(): Unit | null {
    return this.units.find(({ code }) => code === 'pcs') ?? null;
  }

  categoryId(category: Category): string {
    if (category.id !== null) return category.id;
    const { database, session } = this.context;
    const { name } = category;
    const id = newImportedId(database, 'category', name);
    const now = nowIso();
    insertRow(database, 'categories', { id, name, created_at: now, updated_at: now });
    writeAuditLog(database, session.userId, 'CREATE', 'categories', { entityId: id, after: { name, parentId: null } });
    category.id = id;
    return id;
  }

  unitId(unit: Unit): string {
    if (unit.id !== null) return unit.id;
    const { database, session } = this.context;
    const { name, code, fractional } = unit;
    const id = newImportedId(database, 'unit', code);
    const now = nowIso();
    insertRow(database, 'units', { id, name, code, fractional, created_at: now, updated_at: now });
    const after = { name, code, fractional: fractional === 1 };
    writeAuditLog(database, session.userId, 'CREATE', 'units', { entityId: id, after });
    unit.id = id;
    return id;
  }
}

/** Null for an item that has none: those that are still to be saved have no id either. */
const ofId = <Value extends { id: string | null }>(values: readonly Value[], id: string | null): Value | null =>
  id === null ? null : (values.find((value) => value.id === id) ?? null);

const isSameName = (one: string, other: string): boolean => one.toLowerCase() === other.toLowerCase();

function added<Value>(values: Value[], value: Value): Value {
  values.push(value);
  return value;
}
