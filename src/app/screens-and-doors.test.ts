import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { parseSync } from 'vite';
import { expect, test } from 'vitest';
import type { Permission } from '../core/config/roles.ts';
import type { Door } from '../core/door.ts';
import { doors } from './operations.ts';

/**
 * Owners make roles of any rights. So whoever may open a screen must get an answer from all that it reads when it opens, and
 * from what stands in it. This follows the ways from the home menu, and knows what `mayCall` and `useMay` keep to themselves.
 *
 * Where something else leads only some people to a screen, such as an answer that others don't get, it stands here.
 */
const onlyFor: Record<string, Permission> = {
  // Home has no figures, sales, orders or drawer to show to others.
  DailyMailScreen: 'reports.view',
  SaleNotices: 'sales.view',
  MoneyToCheck: 'sales.view',
  WorkshopNow: 'services.operate',
  DailyDrawerCard: 'sales.checkout',
  // A hook gives all ways to count, and its caller offers those that the user has.
  DailyDrawerCount: 'shift.manage',
  OwnShiftCount: 'shift.manage',
  // Only who takes money is told to open a shift first.
  useCashCheck: 'sales.checkout',
  // Its button is missing, or does nothing.
  CustomerChoice: 'customers.view',
  AddServicePartScreen: 'catalog.view',
  CustomerActions: 'customers.manage',
  GoodsReceiptFormScreen: 'purchasing.manage',
  OutletFormScreen: 'branches.manage',
  ProductEditor: 'catalog.manage',
  ReceivablePaymentDialog: 'finance.manage',
  SaleDetailPanel: 'sales.view',
  SaleVoidDialog: 'sales.checkout',
};

// biome-ignore lint/suspicious/noExplicitAny: a node of any kind of syntax
type Node = any;

/** One of these rights is needed. */
type Need = readonly Permission[];

interface Source {
  /** Functions and values by their names. */
  made: Map<string, Node>;
  /** Where the others come from. */
  imported: Map<string, string>;
}

/** What is used somewhere, and what those who come there may do besides. */
interface Use {
  name: string;
  needs: readonly Need[];
  /** An answer says who may: it has looked at what comes next. */
  isOffered: boolean;
}

interface Found {
  reads: Use[];
  uses: Use[];
}

const sources = new Map<string, Source>();
for (const file of readdirSync('src', { recursive: true, encoding: 'utf8' })) {
  if (/\/screens\/.*\.tsx?$/.test(file) && !file.includes('.test.')) sources.set(file, readSource(file));
}

function readSource(file: string): Source {
  const { made, imported }: Source = { made: new Map(), imported: new Map() };
  for (const statement of parseSync(file, readFileSync(join('src', file), 'utf8')).program.body as Node[]) {
    if (statement.type === 'ImportDeclaration') {
      const from = join(dirname(file), statement.source.value);
      for (const { local, imported: name } of statement.specifiers) imported.set(local.name, `${from}#${name?.name}`);
    }
    const declaration = statement.declaration ?? statement;
    if (declaration.type === 'FunctionDeclaration') made.set(declaration.id.name, declaration);
    for (const { id, init } of declaration.declarations ?? []) made.set(id.name, init);
  }
  return { made, imported };
}

function needsOf(operation: string): readonly Need[] {
  const [room = '', name = ''] = operation.split('.');
  const caller = (doors as Record<string, Door>)[room]?.[name]?.caller;
  if (!caller) throw new Error(`there is no ${operation}`);
  return typeof caller === 'string' ? [] : caller;
}

/** "sales.loadTransactions" for `call.sales.loadTransactions`, or where the room stands by itself. */
function operationName({ type, object, property }: Node): string | null {
  if (type !== 'MemberExpression') return null;
  const room = object.property?.name ?? object.name;
  return room in doors ? `${room}.${property.name}` : null;
}

const isFunction = (node: Node): boolean => /Function/.test(node?.type ?? '');

/** What a component or hook reads and uses, and under which conditions. */
function lookInto(place: string): Found {
  const [file = '', name = ''] = place.split('#');
  const source = sources.get(file) as Source;
  const found: Found = { reads: [], uses: [] };
  const locals = new Map<string, Node>();
  const entered = new Set<Node>();

  const conditionOf = (node: Node): Omit<Use, 'name'> => {
    const nothing = { needs: [], isOffered: false };
    if (node?.type === 'ChainExpression') return conditionOf(node.expression);
    if (node?.type === 'LogicalExpression' && node.operator === '&&') {
      const [left, right] = [conditionOf(node.left), conditionOf(node.right)];
      return { needs: [...left.needs, ...right.needs], isOffered: left.isOffered || right.isOffered };
    }
    if (node?.type === 'Identifier' && locals.has(node.name)) return conditionOf(locals.get(node.name));
    if (node?.type === 'CallExpression') {
      if (node.callee.name === 'useMay') return { ...nothing, needs: [[node.arguments[0].value]] };
      const asksDoors = node.callee.name === 'mayCall' || node.callee.callee?.name === 'useMayCall';
      return asksDoors ? { ...nothing, needs: node.arguments.map(operationName).flatMap(needsOf) } : nothing;
    }
    return { ...nothing, isOffered: /^(may|can)[A-Z]/.test(node?.name ?? node?.property?.name ?? '') };
  };

  const look = (node: Node, under: Omit<Use, 'name'>): void => {
    if (!node || typeof node !== 'object' || /^TS(Type|Interface)/.test(node.type)) return;
    const whenTrue = (condition: Node) => {
      const { needs, isOffered } = conditionOf(condition);
      return { needs: [...under.needs, ...needs], isOffered: under.isOffered || isOffered };
    };
    if (node.type === 'LogicalExpression' && node.operator === '&&') {
      look(node.left, under);
      look(node.right, whenTrue(node.left));
    } else if (node.type === 'ConditionalExpression' || node.type === 'IfStatement') {
      look(node.test, under);
      look(node.consequent, whenTrue(node.test));
      look(node.alternate, under);
    } else if (node.type === 'VariableDeclarator') {
      if (node.id.name) locals.set(node.id.name, node.init);
      // What a function opens counts where it is used.
      if (!isFunction(node.init)) look(node.init, under);
    } else if (node.type === 'Identifier' || node.type === 'JSXIdentifier') {
      const local = locals.get(node.name);
      const used = source.made.has(node.name) ? `${file}#${node.name}` : source.imported.get(node.name);
      if (isFunction(local) && !entered.has(local)) {
        entered.add(local);
        look(local.body, under);
        entered.delete(local);
      } else if (used && sources.has(used.split('#')[0] as string)) found.uses.push({ name: used, ...under });
    } else {
      const isReading = node.type === 'CallExpression' && /^useRead/.test(node.callee.name);
      const operation = isReading && operationName(node.arguments[0]);
      // Where a refusal is shown in place of the answer, whoever goes on from there has got one.
      const isOffered = under.isOffered || node.callee?.name === 'useReadOrRefusal';
      if (operation) found.reads.push({ name: operation, ...under, isOffered });
      for (const [key, part] of Object.entries(node)) if (key !== 'property' && key !== 'key') look(part, under);
    }
  };
  look(source.made.get(name), { needs: [], isOffered: false });
  return found;
}

const contents = new Map<string, Found>();
function contentsOf(place: string): Found {
  const known = contents.get(place) ?? lookInto(place);
  contents.set(place, known);
  return known;
}

/** Whoever fulfils these needs also fulfils that one. */
const includes = (needs: readonly Need[], wanted: Need): boolean =>
  needs.some((need) => need.every((right) => wanted.includes(right)));

/** Both together, without what follows from the rest. */
const joined = (needs: readonly Need[], more: readonly Need[]): readonly Need[] =>
  more.reduce(
    (all, need) => (includes(all, need) ? all : [...all.filter((other) => !includes([need], other)), need]),
    needs,
  );

test('whoever may open a screen gets an answer from all that it reads', () => {
  const seen = new Set<string>();
  const refusals = new Set<string>();
  const open = (place: string, { needs, isOffered }: Omit<Use, 'name'>, opener = 'the app'): void => {
    const name = place.split('#')[1] as string;
    const own = onlyFor[name];
    let held = own ? joined(needs, [[own]]) : needs;
    const visit = [place, isOffered, ...held.map(String).sort()].join(' ');
    if (seen.has(visit)) return;
    seen.add(visit);
    const { reads, uses } = contentsOf(place);
    for (const read of reads) {
      const missing = needsOf(read.name).filter((need) => !includes([...held, ...read.needs], need));
      if (missing.length > 0 && !isOffered && !read.isOffered)
        refusals.add(`${name}, opened by ${opener}, reads ${read.name}`);
      if (read.needs.length === 0) held = joined(held, missing);
    }
    for (const use of uses) open(use.name, { needs: joined(held, use.needs), isOffered: use.isOffered }, name);
  };
  open('app/screens/home-menu.tsx#HomeMenu', { needs: [], isOffered: false });
  open('app/screens/mechanic-home.tsx#MechanicHome', { needs: [['services.operate']], isOffered: false });
  expect([...refusals]).toEqual([]);
});
