import { html } from 'hono/html';
import { dayLabel, weekdayNames } from '../../src/core/dates.ts';
import { formatRupiah } from '../../src/core/formats.ts';
import { mapAddress } from '../../src/core/places/geo-point.ts';
import { categoryLabel, storeCategoryLabels } from '../../src/directory/categories/categories.ts';
import { regionSummaryText } from '../../src/directory/outlet-summary.ts';
import { normaliseWhatsapp } from '../../src/directory/whatsapp-number.ts';
import { openingDays, parseOpeningHours } from '../../src/store/opening-hours.ts';
import { knownTimeZone } from '../time-zone.ts';
import type { OutletPage } from './public-outlets.ts';

const style = `
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
  body { max-width: 36rem; margin: 0 auto; padding: 1.5rem 1rem; }
  h1 { font-size: 1.6rem; line-height: 1.2; margin: 0 0 .25rem; }
  h2 { font-size: 1rem; margin: 1.5rem 0 .25rem; }
  p { margin: .25rem 0; }
  ul { list-style: none; margin: 0; padding: 0; }
  li { display: flex; justify-content: space-between; gap: 1rem; padding: .25rem 0; border-bottom: 1px solid #8884; }
  nav { display: flex; flex-wrap: wrap; gap: .5rem; margin: 1rem 0; }
  nav a { background: #b91c1c; color: #fff; border-radius: .5rem; padding: .6rem 1rem; text-decoration: none; }
  .notice { border-left: 4px solid #b91c1c; padding-left: .75rem; margin: 1rem 0; }
`;

const page = (title: string, body: unknown) => html`<!doctype html>
<html lang="id">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>${style}</style>
</head>
<body>${body}</body>
</html>`;

export const missingPage = page(
  'Halaman tidak ada',
  html`<h1>Halaman ini tidak ada</h1><p>Usaha ini tidak lagi tampil, atau alamatnya salah ketik.</p>`,
);

/** What customers see of an outlet. */
export function outletPage(outlet: OutletPage, now = new Date()) {
  const { title, profile, prices } = outlet;
  const { types, extraTypes, serviceModes, amenities, latitudeE6, longitudeE6 } = profile;
  // The form asks for a number of its own only where it differs from the phone.
  const whatsapp = profile.whatsapp ?? normaliseWhatsapp(outlet.phone ?? '');
  const links = [
    whatsapp && ['WhatsApp', `https://wa.me/${whatsapp.replace(/\D/g, '')}`],
    outlet.phone && ['Telepon', `tel:${outlet.phone.replace(/[^\d+]/g, '')}`],
    !profile.hideExact &&
      latitudeE6 !== null &&
      longitudeE6 !== null && ['Buka peta', mapAddress(latitudeE6, longitudeE6)],
    profile.social?.instagram && ['Instagram', `https://www.instagram.com/${profile.social.instagram}`],
    profile.social?.tiktok && ['TikTok', `https://www.tiktok.com/@${profile.social.tiktok}`],
    profile.social?.website && ['Website', profile.social.website],
  ].filter((link) => Array.isArray(link));
  const place = [!profile.hideExact && outlet.address, regionSummaryText(profile)].filter(Boolean).join(', ');
  const labelsOf = (labels: Readonly<Record<string, string>>, codes: readonly string[]) =>
    codes.map((code) => labels[code]).join(' · ');
  const { tempClosedUntil } = profile;
  const isClosed = tempClosedUntil !== null && tempClosedUntil >= dayIn(profile.timezone, now);
  return page(
    title,
    html`<h1>${title}</h1>
<p>${[...types, ...extraTypes].map(categoryLabel).join(' · ')}</p>
${isClosed && html`<p class="notice">Tutup sementara sampai ${dayLabel(tempClosedUntil)}. ${profile.tempClosedNote}</p>`}
${profile.description && html`<p>${profile.description}</p>`}
<nav>${links.map(([name, address]) => html`<a href="${address}">${name}</a>`)}</nav>
<h2>Alamat</h2>
<p>${place}</p>
${!profile.hideExact && profile.landmark && html`<p>${profile.landmark}</p>`}
<h2>Layanan</h2>
<p>${labelsOf(storeCategoryLabels.serviceModes, serviceModes)}</p>
<p>${labelsOf(storeCategoryLabels.amenities, amenities)}</p>
${openingHours(outlet.openingHoursJson)}
${prices.length > 0 && html`<h2>Harga</h2><ul>${prices.map(priceLine)}</ul>`}`,
  );
}

function openingHours(json: string | null) {
  const hours = parseOpeningHours(json);
  if (!hours) return '';
  const lines = openingDays.map((key, index) => {
    const day = hours[key];
    return html`<li><span>${weekdayNames[index]}</span><span>${day && !day.closed ? `${day.open}–${day.close}` : 'Libur'}</span></li>`;
  });
  return html`<h2>Jam buka</h2><ul>${lines}</ul>`;
}

const priceLine = ({ name, unit, price, variants }: OutletPage['prices'][number]) =>
  html`<li><span>${name}</span><span>${variants.length > 0 && 'Mulai dari '}${formatRupiah(price)}${unit && ` / ${unit}`}</span></li>`;

/** The date where the outlet is. */
const dayIn = (timeZone: string | null, now: Date): string =>
  new Intl.DateTimeFormat('sv-SE', { timeZone: knownTimeZone(timeZone) }).format(now);
