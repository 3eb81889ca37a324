export const operations = {};
export const openOperations = {};
