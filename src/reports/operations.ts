import { forRight } from '../core/door.ts';
import { loadDayClose, loadDayCloseRecap } from './day-close.ts';

export const operations = {
  ...forRight('reports.view', { loadDayClose, loadDayCloseRecap }),
};
