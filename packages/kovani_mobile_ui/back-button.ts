/**
 * Keeps one entry in the browser's history for every open layer, so that Android's back button closes the top one and
 * leaves the app only from the first screen. The browser travels through its history when it finds the time; until it
 * has arrived, changes wait.
 */
export class BackButton {
  private entries = 0;
  private wanted = 0;
  private travelling = false;

  /** `onBack` is told how many layers the user wants to keep and answers how many there are afterwards. */
  constructor(private readonly onBack: (layersToKeep: number) => number) {}

  listen(): () => void {
    window.history.replaceState({ layers: 0 }, '');
    const arrived = (event: PopStateEvent) => this.arrive(event.state?.layers ?? 0);
    window.addEventListener('popstate', arrived);
    return () => window.removeEventListener('popstate', arrived);
  }

  setLayers(count: number): void {
    this.wanted = count;
    this.settle();
  }

  private arrive(entries: number): void {
    this.entries = entries;
    const wasOurs = this.travelling;
    this.travelling = false;
    if (!wasOurs) this.wanted = this.onBack(entries);
    this.settle();
  }

  private settle(): void {
    if (this.travelling) return;
    while (this.entries < this.wanted) {
      this.entries += 1;
      window.history.pushState({ layers: this.entries }, '');
    }
    if (this.entries > this.wanted) {
      this.travelling = true;
      window.history.go(this.wanted - this.entries);
    }
  }
}
