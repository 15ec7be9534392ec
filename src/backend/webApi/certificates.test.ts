import { beforeAll, expect, it, vi } from 'vitest';
import { TestAuthority, testWorld } from '../../../platform/crypto/test/openssl';
import type { APIParams, CertificateImportQuestion } from '../../types/webApi';
import { openDataFolder } from '../dataFolder';
import { certStore } from '../singletons';
import { cancelServiceCommands } from './runningCommands';
import { questions, sent } from './sent.fixture';
import { aService } from './service.fixture';
import { ALLOWED, answerAs, open } from './test.fixture';

// Vitest moves this call above the imports, so the commands load the replaced channel. For the
// same reason the factory imports the fixture itself instead of using a name imported above.
vi.mock('../channel/workerMessages', async () => (await import('./sent.fixture')).channel);

// `certStore` is undefined until the data folder is open, so it may be used inside tests but not
// while this module loads.
beforeAll(() => openDataFolder());

const textOf = ({ certificate }: { certificate: Uint8Array }) => Buffer.from(certificate).toString('base64');

/** Runs a command whose service returns these parameters. Returns the last message that the service gets. */
async function order(command: string, result: object, answers: Parameters<typeof open>[1]) {
  // Only the request for parameters gets a `result`. The later message with the outcome gets an
  // empty object, which contains no error and so counts as accepted.
  const service = await aService(({ method }) => (method?.endsWith('.parameters') ? { result } : {}));
  await open(`quorvex://${command}/${service.url}/?id=z`, { access: ALLOWED, ...answers });
  const { method, params } = service.heard.at(-1)!;
  // The request for parameters has no `params`, so this counts outcomes: a service must not get
  // both a result and a cancellation.
  expect(service.heard.filter((message) => message.params).length).toBeLessThan(2);
  return { method, params };
}

/**
 * Earlier rows and tests leave certificates behind, so compare this count with an earlier one
 * instead of expecting a fixed number.
 */
const isStored = (category: string) => certStore.find({ category: [category] }).length;

it('takes a certificate in only where it belongs, and only when the user agrees', async () => {
  const { root, issuer, ivan } = testWorld();
  // Each row has the certificate, the store that the service names, the store that the user
  // chooses (undefined if the user cancels) and the category where the certificate belongs
  // (undefined if the import must be turned down).
  const cases: [{ certificate: Uint8Array }, string, string | undefined, string | undefined][] = [
    [root, 'CaAndRoot', undefined, 'ROOT'],
    [root, 'CaAndRoot', 'CaAndRoot', 'ROOT'],
    [issuer, 'CaAndRoot', 'CaAndRoot', 'CA'],
    [ivan, 'CaAndRoot', 'CaAndRoot', undefined],
    [ivan, 'ROOT', 'ROOT', undefined],
    [ivan, '', 'AddressBook', 'AddressBook'],
  ];
  for (const [holder, store, chosen, category] of cases) {
    const before = category && isStored(category);
    const all = certStore.find().length;
    const importCertificate = chosen
      ? { isCanceled: false as const, store: chosen }
      : ({ isCanceled: true } as const);
    // An empty name in the table stands for a service that names no store. The window must then
    // get an empty `storeName`, not undefined.
    const props = { store: store ? [store] : undefined, certificateBase64: textOf(holder) };
    const heard = await order('certificates', { operation: 'import', props }, { importCertificate });
    expect((questions().at(-1)?.question as CertificateImportQuestion).storeName).toBe(store);
    const isTaken = chosen !== undefined && category !== undefined;
    expect(heard).toMatchObject({
      method: 'certificates.import',
      params: isTaken ? { id: 'z', status: 'Completed' } : { status: 'Canceled' },
    });
    // The total is checked besides the category, so that a certificate filed in the wrong place is
    // noticed too. For Ivan's certificate with ROOT chosen, it must not grow at all.
    expect(certStore.find()).toHaveLength(all + Number(isTaken));
    if (category) expect(isStored(category)).toBe(Number(before) + Number(isTaken));
    // The user may have closed the window, so it must be shown again if the import has failed.
    const since = sent.slice(
      sent.findIndex((message) => 'data' in message && message.data === questions().at(-1)),
    );
    // `askUser` shows the window before it sends the question, and the slice starts at the
    // question, so only a later showing counts. It is expected in the two rows where the user
    // chose a store but the certificate does not belong there.
    expect(JSON.stringify(since).includes('utilShowWindow')).toBe(chosen !== undefined && !isTaken);
  }
});

it('hands over what the user picks, and shows what a service sends', async () => {
  const [picked] = certStore.find({ category: ['AddressBook'] });
  const exportCertificates = (asked: APIParams) => {
    // The answer and the cancellation follow each other without a pause. The command must still
    // deliver the picked certificate, because the answer came first.
    setImmediate(() => {
      answerAs(asked, { certs: [picked!], isCanceled: false });
      // The user has answered and closes the window.
      void cancelServiceCommands();
    });
    return undefined;
  };
  expect(await order('certificates', { operation: 'export' }, { exportCertificates })).toMatchObject({
    method: 'certificates.base64',
    params: { id: 'z', certificates: [{ certificateBase64: textOf(testWorld().ivan), hash: picked!.hash }] },
  });
  // The service sent no `props`, so these are the defaults: one certificate from MY.
  expect(questions().at(-1)?.question).toEqual({ store: ['MY'], multy: false });

  const information = (certificateBase64: string) =>
    order(
      'certificates',
      { operation: 'information', props: { certificateBase64 } },
      { showCertificate: {} },
    );
  const method = 'certificates.information';
  expect(await information(textOf(testWorld().ivan))).toMatchObject({
    method,
    params: { status: 'Completed' },
  });
  // One base64 character holds six bits, less than a byte, so "x" decodes to nothing although the
  // text is not empty.
  const ErrorDescription = 'certificateBase64 is empty';
  expect(await information('x')).toMatchObject({ method, params: { ErrorDescription } });
});

it('has a request made after a certificate', async () => {
  // There is no `templateType`, so the template is derived from the certificate instead of being
  // taken as it is.
  const template = { certificateBase64: textOf(testWorld().ivan) };
  const [cert] = certStore.find({ category: ['AddressBook'] });
  // The window would return a new request; here a stored certificate takes its place, so the
  // answer must contain its encoding and its owner's name.
  const heard = await order('certrequests', { props: { template } }, { certificateRequest: { cert: cert! } });
  expect(heard).toMatchObject({
    method: 'certrequests.base64',
    params: { id: 'z', certificaterequestBase64: textOf(testWorld().ivan), friendlyName: 'Иванов Иван' },
  });
  expect(questions().at(-1)?.question).toMatchObject({
    template: {
      RDN: expect.arrayContaining([
        expect.objectContaining({
          Name: 'CN',
          Oid: '2.5.4.3',
          DefaultValue: 'Иванов Иван',
          ProhibitChange: true,
        }),
      ]),
      Extensions: {
        ExtendedKeyUsage: expect.arrayContaining([
          expect.objectContaining({ LocalizedName: 'Проверка подлинности клиента', DefaultValue: true }),
        ]),
      },
    },
  });
  // The subject puts DC before CN, while the expected fields start with CN, which shows that the
  // order is reversed. DC is labelled with its own short name.
  const other = new TestAuthority({ subject: '/DC=ru/CN=Анна', key: 'ec' });
  const refused = await order(
    'certrequests',
    { props: { template: { certificateBase64: textOf(other) } } },
    { certificateRequest: { isCanceled: true } },
  );
  expect(refused.params).toMatchObject({ ErrorDescription: 'Access denied' });
  // Without its OID, a field would be missing in the request.
  expect(questions().at(-1)?.question).toMatchObject({
    template: { RDN: [{ Oid: '2.5.4.3' }, { Oid: '0.9.2342.19200300.100.1.25', LocalizedName: 'DC' }] },
  });

  // Both templates have the right outer fields but unusable contents. No user answer is supplied,
  // because the command must fail before it asks.
  for (const unfit of [{ RDN: [null] }, { Extensions: { KeyUsage: 'x' } }]) {
    const props = { templateType: 'JSONTemplate', template: unfit };
    const { params } = await order('certrequests', { props }, {});
    expect(params).toMatchObject({ ErrorDescription: 'Wrong parameters "template"' });
  }
});

// A section name that is not supported must come back to the service as an error that quotes it.
it('opens the section that a service names, and leaves the window there', async () => {
  await order('startview', { uiView: 'KEYS' }, {});
  expect(sent).toContainEqual({ type: 'channelPush', channelName: 'openCertificates', data: 'KEYS' });
  expect(JSON.stringify(sent)).not.toContain('utilHideWindow');
  const { params } = await order('startview', { uiView: 'x' }, {});
  expect(params).toMatchObject({ ErrorDescription: 'Error! Viewx is not supported' });
});
