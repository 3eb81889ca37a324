import type { Page } from 'playwright-core';
import { afterEach, beforeEach } from 'vitest';
import { missingInChrome109, serveWithout } from './older-browser.ts';
import { Phone } from './phone.ts';
import { fillSetupWizard } from './steps.ts';

export let phone: Phone;
export let page: Page;

/** Each test of the file gets a phone of its own, an older one, on which Ani has just opened her shop. */
export function beginWithNewShop(): void {
  beforeEach(async () => {
    phone = new Phone();
    await phone.connect(serveWithout(missingInChrome109));
    page = await phone.open();
    await fillSetupWizard(page);
  });

  afterEach(async () => {
    await phone.discard();
  });
}

/** After the phone was off. */
export async function openAgain(): Promise<void> {
  page = await phone.open();
}
