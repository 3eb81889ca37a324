import { postSale } from './post-sale.ts';

export const operations = { postSale };
export const openOperations = {};
