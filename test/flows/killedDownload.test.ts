/*
 * Plays a CardDAV server with 250 contacts, kills the worker process while it waits for the second
 * batch, and checks that its successor completes the address book. The server decides by the
 * request body: card names bring those cards, and anything else brings the description of the
 * address book. It stays silent on the second batch until the kill, which fixes the moment of the
 * interruption.
 */
import { text } from 'node:stream/consumers';
import { afterAll, expect, it } from 'vitest';
import { closeServers, serve } from '../../platform/http/test/servers';
import type { CardDavAccountForm } from '../../src/types/contacts';
import { answersTo, callWorker } from './requests';
import { waitFor, Workstation } from './workstation';

const station = new Workstation();
afterAll(async () => {
  await station.end();
  closeServers();
});

/**
 * More than one batch of 200, so cards 200 to 249 need a second request.
 */
const CARDS = 250;
const BOOK = '<d:resourcetype><d:collection/><c:addressbook/></d:resourcetype>';
const HOME =
  '<d:current-user-principal><d:href>/</d:href></d:current-user-principal><c:addressbook-home-set><d:href>/</d:href></c:addressbook-home-set>';

const found = (href: string, properties: string): string =>
  `<d:response><d:href>${href}</d:href><d:propstat><d:prop>${properties}</d:prop><d:status>HTTP/1.1 200 OK</d:status></d:propstat></d:response>`;
/**
 * The ETag equals the one in the listing, so a card looks unchanged when the download starts
 * again.
 */
const card = (number: string): string =>
  `<d:getetag>"${number}"</d:getetag><c:address-data>BEGIN:VCARD\nUID:${number}\nFN:Контакт ${number}\nEND:VCARD</c:address-data>`;

it('loses and doubles no contact when the worker is killed in the middle of a download', async () => {
  let isStuck = true;
  const serverUrl = await serve(async (request, response) => {
    const asked = await text(request);
    // A listing request names no cards, which leaves this empty and selects the other answer
    // below.
    const numbers = [...asked.matchAll(/(\d+)\.vcf/g)].map(([, number]) => number!);
    // Never answer the request for the second batch of cards.
    if (isStuck && numbers.includes('200')) return;
    const all = Array.from({ length: CARDS }, (_, i) =>
      found(`/book/${i}.vcf`, `<d:getetag>"${i}"</d:getetag>`),
    );
    const answer =
      numbers.length > 0
        ? numbers.map((number) => found(`/book/${number}.vcf`, card(number)))
        : [found('/', HOME), found('/book/', BOOK), ...(request.url === '/book/' ? all : [])];
    const names = 'xmlns:d="DAV:" xmlns:c="urn:ietf:params:xml:ns:carddav"';
    response.writeHead(207, { 'content-type': 'text/xml' });
    response.end(`<d:multistatus ${names}>${answer.join('')}</d:multistatus>`);
  });
  const page = await station.start();
  const contacts = () => callWorker(page, 'getCardDavContacts');
  const id = await callWorker(page, 'saveCardDavAccount', {
    name: 'Телефон',
    serverUrl,
  } as CardDavAccountForm);
  // Not awaited here, because the call cannot finish while the server is silent.
  const download = answersTo(page, [['syncCardDavAccount', id]]);
  // At exactly 200 the first batch is stored and the second is still missing.
  await waitFor(async () => (await contacts()).length === 200, 'the first cards');
  process.kill(station.worker('Backend'), 'SIGKILL');
  // The new worker restarts the download by itself.
  isStuck = false;
  // The interrupted call ends with an error, even though the download goes on later.
  expect(await download).toMatchObject([[{ errorMsgs: [{}] }]]);
  await waitFor(async () => (await contacts()).length === CARDS, 'all cards');
  // The count alone would miss 50 lost and 50 doubled contacts, which also make 250 but have just
  // 200 different names.
  expect(new Set((await contacts()).map(({ name }) => name)).size).toBe(CARDS);
});
