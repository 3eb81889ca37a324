import { html, raw } from 'hono/html';
import { dayLabel, weekdayNames, ymdText } from '../../src/core/dates.ts';
import { formatRupiah } from '../../src/core/formats.ts';
import { normaliseWhatsapp } from '../../src/core/phone.ts';
import { mapAddress } from '../../src/core/places/geo-point.ts';
import { categoryLabel, storeCategoryLabels } from '../../src/directory/categories/categories.ts';
import { openingHoursToday, openingNowText, regionSummaryText } from '../../src/directory/outlet-summary.ts';
import { openingDays, parseOpeningHours } from '../../src/store/opening-hours.ts';
import { pageStyle } from '../page-style.ts';
import { knownTimeZone } from '../time-zone.ts';
import type { OutletPage } from './public-outlets.ts';

/** The ground and the cards of the page on which customers follow their order. */
const style = `
${pageStyle}
h1 { font-size: 1.6rem; line-height: 1.2 }
ul { list-style: none; margin: 0; padding: 0 }
li { display: flex; flex-wrap: wrap; padding: 8px 0 }
li span { flex: 1 1 7em; min-width: 0; padding-right: 12px }
li span:last-child { flex: none; max-width: 100%; margin-left: auto; padding: 0 }
.open { font-size: 1.2rem; font-weight: 700; color: #1b6d2f }
.closed { font-size: 1.2rem; font-weight: 700; color: #b91c1c }
.main { display: block; margin: 12px 0 0; padding: 15px; border: 2px solid #b91c1c; border-radius: 28px; font-weight: 700; text-align: center; text-decoration: none }
.main:first-of-type { background: #b91c1c; color: #fff }
.more a { display: inline-block; padding: 12px 16px 12px 0 }
`;

const page = (title: string, body: unknown) => html`<!doctype html>
<html lang="id">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<style>${raw(style)}</style>
</head>
<body><main>${body}</main></body>
</html>`;

export const missingPage = page(
  'Halaman tidak ada',
  html`<section><h1>Halaman ini tidak ada</h1><p>Usaha ini tidak lagi tampil, atau alamatnya salah ketik.</p></section>`,
);

/** What customers see of an outlet. What it hides or hasn't told isn't there. */
export function outletPage(outlet: OutletPage, now = new Date()) {
  const { title, profile, prices, phone } = outlet;
  const { types, extraTypes, latitudeE6, longitudeE6, hideExact, social } = profile;
  // The form asks for a number of its own only where it differs from the phone.
  const whatsapp = profile.whatsapp ?? normaliseWhatsapp(phone ?? '');
  const hasPoint = !hideExact && latitudeE6 !== null && longitudeE6 !== null;
  const place = [!hideExact && outlet.address, regionSummaryText(profile)].filter(Boolean).join(', ');
  const categories = [...types, ...extraTypes].map(categoryLabel).join(' · ');
  const first = [
    openNow(outlet, now),
    profile.description && html`<p>${profile.description}</p>`,
    whatsapp && html`<a class="main" href="https://wa.me/${whatsapp.replace(/\D/g, '')}">Chat WhatsApp</a>`,
    hasPoint && html`<a class="main" href="${mapAddress(latitudeE6, longitudeE6)}">Petunjuk arah</a>`,
  ].filter(Boolean);
  const links = [
    phone && ['Telepon', `tel:${phone.replace(/[^\d+]/g, '')}`],
    social?.instagram && ['Instagram', `https://www.instagram.com/${social.instagram}`],
    social?.tiktok && ['TikTok', `https://www.tiktok.com/@${social.tiktok}`],
    social?.website && ['Website', social.website],
  ].filter((link) => Array.isArray(link));
  return page(
    title,
    html`<h1>${title}</h1>
${categories && html`<p>${categories}</p>`}
${first.length > 0 && html`<section>${first}</section>`}
${openingHours(outlet.openingHoursJson)}
${services(profile)}
${prices.length > 0 && html`<section><h2>Harga</h2><ul>${prices.map(priceLine)}</ul></section>`}
${
  (place || links.length > 0) &&
  html`<section><h2>Alamat & kontak</h2>
${place && html`<p>${place}</p>`}
${!hideExact && profile.landmark && html`<p>${profile.landmark}</p>`}
<div class="more">${links.map(([name, address]) => html`<a href="${address}">${name}</a>`)}</div></section>`
}`,
  );
}

/** By the outlet's clock. */
function openNow({ profile, openingHoursJson }: OutletPage, now: Date) {
  const { tempClosedUntil, tempClosedNote } = profile;
  const clock = clockIn(profile.timezone, now);
  if (tempClosedUntil !== null && tempClosedUntil >= ymdText(clock)) {
    return html`<p class="closed">Tutup sementara sampai ${dayLabel(tempClosedUntil)}. ${tempClosedNote}</p>`;
  }
  const text = openingNowText(openingHoursJson, clock);
  return text && html`<p class="${openingHoursToday(openingHoursJson, clock)?.isOpen ? 'open' : 'closed'}">${text}</p>`;
}

function services({ serviceModes, amenities }: OutletPage['profile']) {
  const labelsOf = (labels: Readonly<Record<string, string>>, codes: readonly string[]) =>
    codes.length > 0 && html`<p>${codes.map((code) => labels[code]).join(' · ')}</p>`;
  return (
    serviceModes.length + amenities.length > 0 &&
    html`<section><h2>Layanan</h2>
${labelsOf(storeCategoryLabels.serviceModes, serviceModes)}${labelsOf(storeCategoryLabels.amenities, amenities)}</section>`
  );
}

function openingHours(json: string | null) {
  const hours = parseOpeningHours(json);
  if (!hours || !Object.values(hours).some(Boolean)) return '';
  const lines = openingDays.map((key, index) => {
    const day = hours[key];
    return html`<li><span>${weekdayNames[index]}</span><span>${day && !day.closed ? `${day.open}–${day.close}` : 'Libur'}</span></li>`;
  });
  return html`<section><h2>Jam buka</h2><ul>${lines}</ul></section>`;
}

const priceLine = ({ name, unit, price, variants }: OutletPage['prices'][number]) =>
  html`<li><span>${name}</span><span>${variants.length > 0 && 'Mulai dari '}${formatRupiah(price)}${unit && ` / ${unit}`}</span></li>`;

/** A time that reads here as the given one does where the outlet is. */
function clockIn(timeZone: string | null, now: Date): Date {
  const zone = { timeZone: knownTimeZone(timeZone), dateStyle: 'short', timeStyle: 'medium' } as const;
  return new Date(new Intl.DateTimeFormat('sv-SE', zone).format(now).replace(' ', 'T'));
}
