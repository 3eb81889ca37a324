/**
 * Lets Android's back button close what was opened last, and leave the app only from the first screen. For that the
 * browser's history holds one entry more for every layer that a tap has opened.
 *
 * An entry made between a press on "back" and the next touch is one that Chrome passes over, with all others of the
 * page: the next press would leave the app. What opens then, such as a question whether to leave, does without one.
 */
export class BackButton {
  private layers = 0;
  /** Where in its history the browser stands, and how far that reaches. */
  private entry = 0;
  private lastEntry = 0;
  /** The browser travels when it finds the time; until it has arrived, changes wait. */
  private isTravelling = false;
  private mayAddEntry = true;

  /** `goBack` is told how many layers the user wants to close and answers how many there are afterwards. */
  constructor(private readonly goBack: (steps: number) => number) {}

  listen(): () => void {
    // The page was loaded anew while something was open.
    this.entry = window.history.state?.entry ?? 0;
    this.lastEntry = this.entry;
    window.history.replaceState({ entry: this.entry }, '');
    this.settle();

    const listening = new AbortController();
    const { signal } = listening;
    const touched = () => {
      this.mayAddEntry = true;
    };
    window.addEventListener('popstate', (event) => this.arrive(event.state?.entry ?? 0), { signal });
    window.addEventListener('pointerdown', touched, { signal, capture: true });
    window.addEventListener('keydown', touched, { signal, capture: true });
    return () => listening.abort();
  }

  setLayers(count: number): void {
    this.layers = count;
    this.settle();
  }

  private arrive(entry: number): void {
    const steps = this.entry - entry;
    this.entry = entry;
    if (!this.isTravelling) {
      this.isTravelling = true;
      this.mayAddEntry = false;
      this.layers = this.goBack(steps);
    }
    this.isTravelling = false;
    this.settle();
  }

  private settle(): void {
    if (this.isTravelling) return;
    const target = Math.min(this.layers, this.lastEntry);
    if (this.entry !== target) {
      this.isTravelling = true;
      window.history.go(target - this.entry);
      return;
    }
    while (this.entry < this.layers && this.mayAddEntry) {
      this.entry += 1;
      this.lastEntry = this.entry;
      window.history.pushState({ entry: this.entry }, '');
    }
  }
}
