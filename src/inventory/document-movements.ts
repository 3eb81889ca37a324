import { stableTextId } from '../core/ids.ts';

/**
 * What a document does with the goods of one of its lines, in the order in which it happens. Goods on their way arrive
 * once: where they were sent, or back where they came from.
 */
const steps = ['COUNT', 'SEND', 'ARRIVE', 'WRITE_OFF'] as const;

/**
 * The id of the movement that a step makes of a line. Two phones that take the same step before they have heard of each
 * other write the same row, and the goods move once. The last digit keeps the steps of one moment in their order.
 */
export const movementIdOf = (lineId: string, step: (typeof steps)[number]): string =>
  `${stableTextId(`stock-line|${lineId}`).slice(0, -1)}${steps.indexOf(step)}`;
