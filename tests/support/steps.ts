import type { Locator, Page } from 'playwright-core';

const mapLater = (page: Page): Promise<void> => page.getByTestId('map-later').click();

/** From the welcome screen of a fresh device to the home menu of the owner "Ani" with the PIN 1234. */
export async function fillSetupWizard(page: Page, answerMapQuestion = mapLater): Promise<void> {
  await page.getByRole('button', { name: 'Buat toko baru' }).click();
  await page.getByLabel('Nama bengkel').fill('Bengkel Maju');
  await answerMapQuestion(page);
  await page.getByLabel('Nama pemilik').fill('Ani');
  await page.getByLabel('Username').fill('ani');
  await page.getByLabel('PIN (4–8 angka)').fill('1234');
  await page.getByLabel('Ulangi PIN').fill('1234');
  await page.getByTestId('terms-accept-box').click();
  await page.getByTestId('create-store').click();
  await page.getByText('Halo, Ani').waitFor();
}

export async function typePin(page: Page, pin: string): Promise<void> {
  for (const digit of pin) await page.getByRole('button', { name: digit, exact: true }).click();
  await page.getByRole('button', { name: 'OK' }).click();
}

/** From the list of those who work here to somebody's first screen, the owner's by default. */
export async function signIn(page: Page, name = 'Ani', pin = '1234'): Promise<void> {
  await page.getByText(name, { exact: true }).click();
  await typePin(page, pin);
  await page.getByTestId('home-menu').waitFor();
}

/** From the home menu of whoever works now to that of the next one. */
export async function handOver(page: Page, name: string, pin: string): Promise<void> {
  await page.getByTestId('home-menu').click();
  await page.getByText(/^Kunci/).click();
  await signIn(page, name, pin);
}

/**
 * Taps twice at the middle of a button, or near its lower edge; the second tap falls when what the first one opens has
 * just come into its place. Without a heading nothing opens. Both happen in the page, where a busy machine can't make two
 * single taps of them.
 */
export async function doubleTap(button: Locator, heading: string | null, { atLowerEdge = false } = {}): Promise<void> {
  // Waits until it can be pressed.
  await button.click({ trial: true });
  const box = await button.boundingBox();
  if (!box) throw new Error('nothing to tap at');
  const point = { x: box.x + box.width / 2, y: box.y + (atLowerEdge ? box.height - 4 : box.height / 2) };
  await button.page().evaluate(
    async ({ x, y, awaited }) => {
      const at = { bubbles: true, cancelable: true, clientX: x, clientY: y, detail: 1 };
      const tap = () => document.elementFromPoint(x, y)?.dispatchEvent(new MouseEvent('click', at));
      const hasCome = () =>
        awaited === null || [...document.querySelectorAll('h2')].some((title) => title.textContent === awaited);
      tap();
      while (!hasCome()) await new Promise((resolve) => setTimeout(resolve));
      await new Promise((resolve) => setTimeout(resolve, 300));
      tap();
    },
    { ...point, awaited: heading },
  );
}

/** What a scanner types where the focus is, a key each 5 ms: a busy machine mustn't make a person of it. */
export async function scan(page: Page, code: string, end: 'Enter' | 'Tab' = 'Enter'): Promise<void> {
  // No hand gets from the keys to the scanner in less.
  await page.waitForTimeout(200);
  await page.evaluate(
    (keys) => {
      const begin = performance.now();
      for (const [index, key] of keys.entries()) {
        const focused = document.activeElement as HTMLInputElement;
        const press = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
        Object.defineProperty(press, 'timeStamp', { value: begin + 5 * index });
        const isPassedOn = focused.dispatchEvent(press);
        if (isPassedOn && key.length === 1) document.execCommand('insertText', false, key);
        if (isPassedOn && key === 'Enter') focused.form?.requestSubmit();
      }
    },
    [...code, end],
  );
}

/** From the home menu to an empty form. */
export async function beginNewGoods(page: Page): Promise<void> {
  await page.getByTestId('home-products').click();
  await page.getByRole('button', { name: 'Barang baru' }).click();
  await page.getByText('punya stok sendiri').click();
}

/** Adds goods from the home menu and comes back to it. */
export async function addGoods(
  page: Page,
  goods: { name: string; price: string; stock: string; barcode?: string },
): Promise<void> {
  await beginNewGoods(page);
  await page.getByLabel('Nama barang').fill(goods.name);
  if (goods.barcode) await page.getByLabel('Barcode (opsional)').fill(goods.barcode);
  await page.getByLabel('Harga jual').fill(goods.price);
  await page.getByLabel('Stok awal').fill(goods.stock);
  await page.getByRole('button', { name: 'Simpan' }).click();
  await page.getByText(goods.name, { exact: true }).waitFor();
  await page.goBack();
  await page.getByText('Halo, Ani').waitFor();
}

/** On the screen "Staf & PIN": somebody who signs in with the PIN 5678. */
export async function addStaff(page: Page, name: string, role: string): Promise<void> {
  await page.getByTestId('staff-add').click();
  await page.getByLabel('Nama', { exact: true }).fill(name);
  await page.getByLabel('Username').fill(name);
  await page.getByTestId(`role-${role}`).click();
  await page.getByLabel('PIN (4–8 angka)').fill('5678');
  await page.getByLabel('Ulangi PIN').fill('5678');
  await page.getByTestId('staff-save').click();
  await page.getByText(`Staf ${name} ditambahkan`).waitFor();
}
