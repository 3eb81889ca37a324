/*
 * Runs BackButton against a simulated browser. Before each test a fresh Browser takes the place of
 * `window`, so the button's listeners and history calls land there. The tests open layers with
 * `show`, press back, and compare `open` or `hasLeft` with what should follow.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BackButton } from './back-button.ts';

/** A browser as far as its history goes: its back button passes over a page that added entries without being touched. */
class Browser extends EventTarget {
  private entries: unknown[] = [null];
  private current = 0;
  private isTouched = false;
  private isPassedOver = false;
  hasLeft = false;

  readonly history = {
    browser: this,
    // A getter's `this` is the history object, hence its `browser` field; the arrow functions
    // below keep the instance's own.
    get state() {
      return this.browser.entries[this.browser.current];
    },
    replaceState: (state: unknown) => {
      this.entries[this.current] = state;
    },
    pushState: (state: unknown) => {
      this.isPassedOver ||= !this.isTouched;
      this.current += 1;
      // Pushing drops the entries ahead: from position 0 of [a, b, c], [a, state] remains.
      this.entries = [...this.entries.slice(0, this.current), state];
    },
    // Arrives later, as in a real browser, so BackButton has to hold back changes until popstate.
    go: (steps: number) => setTimeout(() => this.travel(steps)),
  };

  async touch(): Promise<void> {
    this.isTouched = true;
    this.isPassedOver = false;
    this.dispatchEvent(new Event('pointerdown'));
    await settled();
  }

  async pressBack(): Promise<void> {
    this.hasLeft = this.current === 0 || this.isPassedOver;
    if (this.hasLeft) return;
    this.isTouched = false;
    this.travel(-1);
    await settled();
  }

  private travel(steps: number): void {
    this.current += steps;
    this.dispatchEvent(Object.assign(new Event('popstate'), { state: this.entries[this.current] }));
  }
}

/**
 * Outlasts the timer of `go`, so a journey begun by a press has ended before anything is checked.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 10));

let browser: Browser;
let open: string[];
let button: BackButton;
let endPage: () => void;

function show(...layers: string[]): void {
  open = layers;
  button.setLayers(layers.length);
}

beforeEach(() => {
  browser = new Browser();
  vi.stubGlobal('window', browser);
  open = [];
  // This `show` calls setLayers while the button is still handling the press, so nothing moves
  // until the returned count is in.
  button = new BackButton((steps) => {
    // A form that somebody has typed into asks before it goes.
    show(...(open.at(-1) === 'form' ? [...open, 'question'] : open.slice(0, open.length - steps)));
    return open.length;
  });
  endPage = button.listen();
});

afterEach(() => vi.unstubAllGlobals());

test('each press closes what was opened last, and the next one on the first screen leaves the app', async () => {
  await browser.touch();
  show('list');
  await browser.touch();
  show('list', 'card');
  await browser.pressBack();
  expect(open).toEqual(['list']);
  await browser.pressBack();
  expect(open).toEqual([]);
  await browser.pressBack();
  expect(browser.hasLeft).toBe(true);
});

test('however often somebody presses it, a question that it raised keeps the app open', async () => {
  await browser.touch();
  show('form');
  // The first press goes from entry 1 to 0 and raises the question; the button then travels
  // forward to 1 without pushing, so the next press has an entry to use up.
  for (const expected of [['form', 'question'], ['form'], ['form', 'question'], ['form']]) {
    await browser.pressBack();
    expect(open).toEqual(expected);
  }
  expect(browser.hasLeft).toBe(false);
});

test('what was open before the page was loaded anew takes no press of its own', async () => {
  await browser.touch();
  show('list');
  endPage();
  // Finds entry 1 in the history with no layers open, and travels back to 0 by itself.
  new BackButton(() => 0).listen();
  await settled();
  await browser.pressBack();
  expect(browser.hasLeft).toBe(true);
});
