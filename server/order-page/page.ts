import { createHash } from 'node:crypto';
import { html, raw } from 'hono/html';
import { invitePage } from '../../src/core/config/maker-pages.ts';
import { formatQtyMilli, formatRupiah } from '../../src/core/formats.ts';
import { isClosed, orderStatusOnScreen } from '../../src/core/order-statuses.ts';
import { inviteSentence } from '../../src/printing/invite-texts.ts';
import { estimateTotalOfLines } from '../../src/service_orders/bill/line-totals.ts';
import { billRows, toldBill } from '../../src/service_orders/bill/told-bill.ts';
import { newWorkAmong } from '../../src/service_orders/done-work.ts';
import { formerAnswers, priceChangeText } from '../../src/service_orders/former-prices.ts';
import { doneUnasked } from '../../src/service_orders/lines-to-ask.ts';
import { partAfterPromise, partsToComeText } from '../../src/service_orders/parts-to-come.ts';
import { serviceDueText } from '../../src/service_orders/service-due-text.ts';
import { workshopDetails } from '../../src/service_orders/workshop-details.ts';
import { pageStyle } from '../page-style.ts';
import { type CustomerAnswer, lastDigits } from './answer.ts';
import type { FoundOrder } from './find-order.ts';
import { type ShownEstimate, shownEstimate, wholeWork } from './shown-estimate.ts';

type Html = ReturnType<typeof html>;
type Line = FoundOrder['lines'][number];

/** Plain enough for the browser of any phone: no script, one request besides the photos. */
const style = `
${pageStyle}
table, tbody { display: block }
tr { display: flex; flex-wrap: wrap; padding: 10px 0 }
td { flex: 1 1 7em; min-width: 0; padding: 0 12px 0 0 }
td:last-child { flex: none; max-width: 100%; margin-left: auto; padding: 0 }
small { display: block; color: #666 }
.state { margin: 0; color: #b91c1c; font-size: 1.6rem; font-weight: 700 }
.total td { font-weight: 700 }
.alert { border: 2px solid #b91c1c; font-weight: 700 }
label { display: block }
td label { display: flex }
h1 + p span { display: inline-block }
input[type=checkbox] { flex: none; width: 24px; height: 24px; margin: 0 10px 0 0 }
input[type=tel] { display: block; box-sizing: border-box; width: 9rem; max-width: 100%; margin: 6px 0 16px; padding: 12px; border: 1px solid #888; border-radius: 8px; font-size: 1.3rem; letter-spacing: 4px }
button { display: block; width: 100%; min-height: 52px; margin: 10px 0 0; border: 2px solid #b91c1c; border-radius: 28px; background: #fff; color: #b91c1c; font: inherit; font-weight: 700 }
button.main { background: #b91c1c; color: #fff }
img { width: 100%; margin: 8px 0 0; border-radius: 8px }
footer { padding: 0 16px; color: #666; font-size: .9rem; text-align: center }`;

/** Nothing else than this style and pictures is ever loaded or run. */
export const contentSecurityPolicy = [
  "default-src 'none'",
  `style-src 'sha256-${createHash('sha256').update(style).digest('base64')}'`,
  "img-src 'self'",
  "form-action 'self'",
  "frame-ancestors 'none'",
  "base-uri 'none'",
].join('; ');

const wholePage = (title: string, content: Html): Html => html`<!doctype html>
<html lang="id">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<link rel="icon" href="/icon-192.png">
<title>${title}</title>
<style>${raw(style)}</style>
</head>
<body><main>${content}</main></body>
</html>`;

export const messagePage = (message: string): Html =>
  wholePage('Status servis', html`<section><p>${message}</p></section>`);

interface Refused {
  message: string;
  /** What the customer had ticked, unless the questions are others now. */
  answer: CustomerAnswer;
}

export function orderPage(found: FoundOrder, trackCode: string, refused: Refused | null): Html {
  const { order, shop, photos, invites } = found;
  const { plate } = workshopDetails(order);
  const estimate = shownEstimate(found);
  return wholePage(
    `${order.number} · ${shop.name}`,
    html`<h1>${shop.name}</h1>
<p>${plate && html`<span>${plate}</span> · `}<span>Nomor order ${order.number}</span></p>
${refused && html`<section class="alert" role="alert">${refused.message}</section>`}
<section>
<p class="state">${orderStatusOnScreen(order.status)}</p>
${[...stateTexts(found, estimate), promisedText(found)].map((text) => text && html`<p>${text}</p>`)}
</section>
${estimate.asked.length > 0 && questionSection(found, estimate, refused)}
${estimate.settled.length > 0 && settledSection(found, estimate)}
${found.isTooLong && html`<section><p>Rincian order ini terlalu panjang untuk halaman ini. Tanyakan ke bengkel.</p></section>`}
${
  photos.length > 0 &&
  html`<section><h2>Foto kendaraan</h2>
${photos.map(({ id, note }) => html`<img src="/c/${trackCode}/photos/${id}" alt="${note ?? 'Foto kendaraan'}" loading="lazy">`)}
</section>`
}
${contactSection(found)}
${invites && html`<footer>${inviteSentence}<br><a href="${invitePage}">${invitePage.replace('https://', '')}</a></footer>`}`,
  );
}

/** What the customer does next, or can look forward to. */
function stateTexts({ order, lines, approvals, isInTouch }: FoundOrder, { asked }: ShownEstimate): (string | null)[] {
  if (isClosed(order.status)) return [];
  if (!isInTouch) return ['Halaman ini tidak lagi diperbarui. Hubungi bengkel untuk kabar terbaru.'];
  if (asked.length > 0) return ['Kami menunggu jawaban Anda di bawah ini.'];
  const isReady = order.status === 'READY';
  const standing = approvals.filter(({ deleted_at }) => !deleted_at);
  const newest = standing
    .map(({ at }) => at)
    .sort()
    .at(-1);
  const isAnswered = standing.some(({ at, channel }) => at === newest && channel === 'LINK');
  const isNews = !isReady || String(newest) > String(order.ready_at);
  const thanks = ['Terima kasih, jawaban Anda sudah kami terima.', 'Ingin mengubah jawaban? Telepon bengkel.'];
  const ready = isReady ? [readyText(order, lines, approvals), partsToComeText(order.kind, lines, approvals)] : [];
  return [...(isAnswered && isNews ? thanks : []), ...ready];
}

/** Who has just agreed to something more shouldn't come before that is done. */
function readyText(order: FoundOrder['order'], lines: readonly Line[], approvals: FoundOrder['approvals']): string {
  const newWork = newWorkAmong(order.kind, lines, approvals);
  return newWork.length === 0
    ? 'Silakan diambil. Terima kasih sudah menunggu.'
    : 'Ada pekerjaan yang mungkin belum selesai. Tunggu kabar bengkel sebelum menjemput.';
}

/** In the shop's time, named so that nobody can mistake it. Nobody can keep a promise before the part is there. */
function promisedText({ order, shop, lines, approvals }: FoundOrder): string | null {
  if (!order.promised_at || order.status === 'READY' || isClosed(order.status)) return null;
  const promised = new Date(order.promised_at);
  const day = new Intl.DateTimeFormat('sv-SE', { timeZone: shop.timezone }).format(promised);
  if (partAfterPromise(day, lines, approvals) !== null) return null;
  const time = new Intl.DateTimeFormat('id-ID', {
    ...{ weekday: 'long', day: 'numeric', month: 'long', hour: '2-digit', minute: '2-digit', timeZoneName: 'short' },
    timeZone: shop.timezone,
  }).format(promised);
  // As the shop itself writes times.
  return `Janji selesai: ${time.replace(/(\d\d)\.(\d\d)/, '$1:$2')}`;
}

const row = (line: Line, name: Html | string, amount: string, more: string | null = null): Html => html`<tr>
<td>${name}${line.qty_milli !== 1000 && html`<small>${formatQtyMilli(line.qty_milli)} × ${formatRupiah(line.unit_price)}</small>`}${more && html`<small>${more}</small>`}</td>
<td>${amount}</td></tr>`;

/** Only the shop's phones know which service a full stamp card pays, and what that takes off. */
function totalRow({ order, shop }: FoundOrder, label: string, lines: readonly Line[], mayHoldFree: boolean): Html {
  const total = estimateTotalOfLines(lines);
  const isBeforeFree = mayHoldFree && total > 0 && workshopDetails(order).freeService;
  return html`<tr class="total"><td>${label}${shop.addsTax && html`<small>belum termasuk pajak</small>`}
${isBeforeFree && html`<small>belum dipotong servis gratis</small>`}</td>
<td>${formatRupiah(total)}</td></tr>`;
}

function questionSection(found: FoundOrder, { asked, settled, mark }: ShownEstimate, refused: Refused | null): Html {
  const former = formerAnswers(found.order, found.approvals);
  const questions = wholeWork(asked);
  const question = (line: (typeof questions)[number], name: Html | string) => {
    const formerly = former.get(line.id);
    const total = formatRupiah(estimateTotalOfLines(line.halves));
    return row(line, name, total, formerly ? priceChangeText(line, formerly) : null);
  };
  const agreed = settled.filter(({ state, unit_price }) => state === 'agreed' && unit_price > 0);
  // What is asked about later isn't what the card pays.
  const isFirst = agreed.length === 0;
  const totals = (label: string) =>
    html`${totalRow(found, isFirst ? label : 'Yang ditanyakan', asked, isFirst)}${!isFirst && totalRow(found, 'Total servis jadi', [...agreed, ...asked], true)}`;
  if (!found.isInTouch || lastDigits(found.customer?.phone) === null) {
    return html`<section><h2>Perlu persetujuan Anda</h2>
<table>${questions.map((line) => question(line, line.description))}${totals('Total')}</table>
<p>Sampaikan jawaban Anda langsung ke bengkel.</p></section>`;
  }
  const ticked = refused?.answer.mark === mark ? refused.answer.approved : asked.map(({ id }) => id);
  const tick = ({ id, description }: Line) =>
    html`<label><input type="checkbox" name="approved" value="${id}"${ticked.includes(id) ? raw(' checked') : ''}>${description}</label>`;
  return html`<section><h2>Perlu persetujuan Anda</h2>
<p>Centang yang boleh dikerjakan. Yang tidak dicentang tidak dikerjakan. Masih ragu? Hubungi bengkel dulu.</p>
<form method="post" autocomplete="off">
<input type="hidden" name="mark" value="${mark}">
<table>${questions.map((line) => question(line, tick(line)))}${totals('Total semua')}</table>
<label>4 angka terakhir nomor HP Anda
<input type="tel" name="digits" inputmode="numeric" pattern="[0-9]{4}" maxlength="4" required></label>
<button class="main" name="answer" value="ticked">Setujui yang dicentang</button>
<button name="answer" value="none">Tolak semua</button>
</form></section>`;
}

function settledSection(found: FoundOrder, { asked, settled, hasBill }: ShownEstimate): Html {
  const { order, lines, approvals } = found;
  const isCancelled = order.status === 'CANCELLED';
  const agreed = settled.filter(({ state }) => state === 'agreed');
  const works = wholeWork(settled);
  const amountOf = (line: (typeof works)[number]) => {
    if (line.state === 'declined' || isCancelled) return 'Tidak dikerjakan';
    if (line.state === 'unpriced') return 'Menunggu harga';
    return line.unit_price === 0 ? 'Gratis' : formatRupiah(estimateTotalOfLines(line.halves));
  };
  const done = asked.length > 0 ? doneUnasked(order, lines, approvals).map(({ id }) => id) : [];
  const remark = (line: Line) => (done.includes(line.id) ? 'Sudah dikerjakan' : warrantyText(order, line));
  const told = hasBill ? toldBill(order, lines, approvals) : null;
  return html`<section><h2>${asked.length > 0 ? 'Pekerjaan & part lain' : 'Pekerjaan & part'}</h2>
<table>${works.map((line) => row(line, line.description, amountOf(line), remark(line)))}${hasBill && !isCancelled && totalRow(found, 'Total', agreed, !told)}
${
  told &&
  billRows(order.kind, agreed, told).map(
    ({ label, value, bold }) => html`<tr${bold && raw(' class="total"')}><td>${label}</td><td>${value}</td></tr>`,
  )
}</table></section>`;
}

/** What the receipt says of the line. */
function warrantyText({ status }: FoundOrder['order'], line: Line): string | null {
  const until = serviceDueText(line.warranty_until_date, line.warranty_until_km);
  return status === 'PICKED_UP' && until !== '' ? `Garansi s.d. ${until}` : null;
}

const contactSection = ({ shop: { address, phone } }: FoundOrder): Html | null =>
  address || phone
    ? html`<section><h2>Hubungi bengkel</h2>
${address && html`<p>${address}</p>`}
${phone && html`<p><a href="tel:${phone.replace(/[^\d+]/g, '')}">${phone}</a></p>`}</section>`
    : null;
