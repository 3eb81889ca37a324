import type { OpenLink } from '../links.ts';

/** Another app that takes an address comes up at once. */
const longestWait = 1500;

export const openLink: OpenLink = async (address) => {
  if (/^https?:/.test(address)) {
    const page = window.open(address, '_blank');
    if (page) page.opener = null;
    return page !== null;
  }
  // The browser doesn't tell whether a "tel:" address found its app, but the app takes the focus.
  const hasLeft = new Promise<boolean>((resolve) => {
    window.addEventListener('blur', () => resolve(true), { once: true });
    setTimeout(() => resolve(false), longestWait);
  });
  window.location.assign(address);
  return hasLeft;
};
