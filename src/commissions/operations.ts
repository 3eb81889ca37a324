import { forRight } from '../core/door.ts';
import { deleteCommissionRule, listCommissionRules, saveCommissionRule } from './commission-rules.ts';

export const operations = {
  ...forRight('commissions.manage', { deleteCommissionRule, listCommissionRules, saveCommissionRule }),
};
