/** Chrome 109, the last one of Windows 7, is one version short of these. */
const copies: Pick<unknown[], 'toReversed' | 'toSorted' | 'toSpliced' | 'with'> & ThisType<unknown[]> = {
  toReversed() {
    return [...this].reverse();
  },
  toSorted(compare) {
    return [...this].sort(compare);
  },
  toSpliced(...change: [start: number, deleteCount: number, ...items: unknown[]]) {
    const copy = [...this];
    copy.splice(...change);
    return copy;
  },
  with(index, value) {
    return this.toSpliced(index, 1, value);
  },
};

for (const [name, value] of Object.entries(copies)) {
  if (!(name in Array.prototype)) Object.defineProperty(Array.prototype, name, { value });
}
