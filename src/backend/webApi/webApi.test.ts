/*
 * Runs link commands from end to end against local test services and checks three things: which
 * questions the user gets, what the service hears, and what reaches the window or the main
 * process. open starts a command with scripted answers, and messages of the worker channel land in
 * the shared list sent instead of a real window. Each call of open empties that list and replaces
 * the answers for commands still running, so a test must read or keep what it needs before it
 * opens the next link. Questions without a scripted answer stay open until the test calls answerAs
 * or cancels them.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, it, vi } from 'vitest';
import { causeInWords } from '../../shared/text/causeInWords';
import type { CommonPushes } from '../../types/messages';
import type { APIParams } from '../../types/webApi';
import { cancelQuestions } from '../channel/questions';
import { openDataFolder } from '../dataFolder';
import { dataBase } from '../singletons';
import { parseCommandUrl } from './parseCommandUrl';
import { cancelServiceCommands, noteLetter } from './runningCommands';
import { questions, sent } from './sent.fixture';
import { aServerCertificate, aService } from './service.fixture';
import { ALLOWED, answerAs, open } from './test.fixture';

// Vitest lifts this call above the imports, so every module under test gets the recording channel.
// The factory imports the fixture itself because the static imports are not ready when it is set
// up.
vi.mock('../channel/workerMessages', async () => (await import('./sent.fixture')).channel);

beforeAll(() => openDataFolder());

/**
 * The id inside result.id's place, r, differs from that of the link. It comes back within the
 * params of the result, while the first request carries the id of the link.
 */
const VERSIONS = { id: 'r', result: { operation: ['VERSIONS'], props: {} } };
/**
 * Hands out the order on the parameters request and takes whatever else is sent with an empty
 * object, which counts as acceptance.
 */
const asksForVersions = () => aService(({ method }) => (method?.endsWith('.parameters') ? VERSIONS : {}));
/**
 * What a service receives in place of a result when its order is refused, called off or fails.
 */
const canceled = (ErrorDescription: string) => ({ status: 'Canceled', Error: true, ErrorDescription });
const mainRequests = () => sent.flatMap((one) => (one.type === 'mainRequest' ? one.functionName : []));

// One link goes through four states of trust: unknown, known, known with another certificate, and
// known with an unreadable stored certificate. The mixed case in the address also shows that the
// command name is lowered before it becomes part of the method.
it('asks about a service once, and again when its certificate changes or is damaged; before that it hears nothing', async () => {
  const service = await asksForVersions();
  const order = `quorvex://DiagNostics/${service.url}/rpc?id=a42`;
  // A function instead of a fixed answer, so that the check runs at the moment the question
  // appears. It proves that no request went out before the user agreed.
  const access = () => {
    expect(service.heard).toEqual([]);
    return { action: true, params: { archivedCopy: true } } as const;
  };
  const background = { action: true, diagnosticBackgroundMode: true };
  expect(await open(order, { access, diagnostics: background })).toEqual(['access', 'diagnostics']);
  // splice(0) returns the messages and empties the list, so each later check counts its own
  // requests only. Matching against an array also fixes its length: one request for the order and
  // one result.
  expect(service.heard.splice(0)).toMatchObject([
    { url: '/rpc?id=a42', method: 'diagnostics.parameters', id: 'a42', diagnostic: {} },
    { method: 'diagnostics.information', params: { id: 'r', VERSIONS: { quorvex: expect.any(String) } } },
  ]);
  expect(mainRequests().slice(-2)).toEqual(['removePendingOperationById', 'utilHideWindow']);

  // No answers are given here. The stored access covers the first question, and the background
  // mode chosen above covers the diagnostics question.
  expect(await open(order)).toEqual([]);
  expect(service.heard.splice(0)).toHaveLength(2);

  // The address stays the same and only the certificate differs, which is enough to ask again. The
  // question then carries the earlier choice in before, and a refusal is still reported to the
  // service under the id of the link.
  service.changeCertificate(aServerCertificate());
  expect(await open(order, { access: { action: false } })).toEqual(['access']);
  expect(questions()[0]?.question).toMatchObject({ before: { archivedCopy: true } });
  expect(service.heard).toMatchObject([
    { id: 'a42', method: 'diagnostics.parameters', params: canceled('Access denied') },
  ]);
  expect(mainRequests().at(-1)).toBe('removePendingOperationById');

  service.heard.length = 0;
  // Overwrites the stored certificate with text that is no certificate. The command must treat the
  // service as one to ask about, and the new consent must replace the damaged entry, so the next
  // run asks nothing.
  dataBase.saveTrustedService({ name: service.url, certificateX509: 'damaged' });
  expect(await open(order, { access, diagnostics: background })).toEqual(['access', 'diagnostics']);
  expect(await open(order)).toEqual([]);
});

// Two orders of one service overlap: the old one waits at its question while the certificate
// changes and a newer order gets it accepted. The answer of the old one must then still go out,
// although the service no longer shows the certificate it began with.
it('answers a service whose new certificate the user has accepted since', async () => {
  const service = await asksForVersions();
  const order = (id: string) => `quorvex://diagnostics/${service.url}/rpc?id=${id}`;
  let first: APIParams | undefined;
  const isOpen = new Promise<void>((resolve) => {
    // Returning undefined makes the fixture send no answer, so the command stops at this question.
    // The question is kept in first because the next open empties the recorded list.
    const keepOpen = (asked: APIParams) => {
      first = asked;
      resolve();
      return undefined;
    };
    // Not awaited: this command ends only after answerAs below, so waiting here would block the
    // test for good.
    void open(order('old'), { access: ALLOWED, diagnostics: keepOpen });
  });
  await isOpen;
  service.changeCertificate(aServerCertificate());
  await open(order('new'), { access: ALLOWED, diagnostics: { action: true } });
  answerAs(first!, { action: false });
  await vi.waitFor(() => expect(service.heard.at(-1)).toMatchObject({ id: 'old' }));
});

// Two kinds of unfit certificate behave differently. The one made with an empty list is shown with
// a false status, yet consent to it is remembered, so the second run asks only about diagnostics.
// The one meant for clients is not shown at all, and consent to it is asked for on both runs.
it('shows an unfit certificate as not valid or not at all, and then asks every time', async () => {
  const unsaid = await aService(() => VERSIONS, aServerCertificate([]));
  const order = (url: string) => `quorvex://diagnostics/${url}`;
  await open(order(unsaid.url), { access: ALLOWED, diagnostics: { action: true } });
  expect(questions()[0]).toMatchObject({ question: { cert: { status: false } } });
  expect(await open(order(unsaid.url), { diagnostics: { action: true } })).toEqual(['diagnostics']);

  const unfit = await aService(() => VERSIONS, aServerCertificate(['extendedKeyUsage = clientAuth']));
  for (let i = 0; i < 2; i++) {
    const asked = await open(order(unfit.url), { access: ALLOWED, diagnostics: { action: true } });
    expect(asked).toEqual(['access', 'diagnostics']);
    expect(questions()[0]?.question).toMatchObject({ cert: undefined, chain: [] });
  }
  // Two runs with two messages each: the request for the order and the result.
  expect(unfit.heard).toHaveLength(4);
});

// Ids come from outside and may be empty, very long, shaped like a path or equal to a built-in
// property name. They must reach the service unchanged but have no influence on the key.
it('gives every order a key of its own, whatever its id is', async () => {
  const [one, other] = [await asksForVersions(), await asksForVersions()];
  const ids = [
    'a42',
    '',
    '7',
    '1.5',
    '../../etc',
    '__proto__',
    'constructor',
    'я'.repeat(500),
    'x'.repeat(1_000_000),
  ];
  for (const id of ids) {
    for (const service of [one, other]) service.heard.length = 0;
    const order = ({ url }: typeof one) => `quorvex://diagnostics/${url}/?id=${encodeURIComponent(id)}`;
    // Both calls share one object because open keeps a single set of answers: those of the later
    // call would serve both commands anyway.
    const both = { access: ALLOWED, diagnostics: { action: true } };
    await Promise.all([open(order(one), both), open(order(other), both)]);
    // Both services use the same id at the same time, so a key derived from the id would give a
    // set of one.
    const keys = new Set(questions().map(({ parsedURL }) => parsedURL.key));
    expect(keys.size).toBe(2);
    for (const key of keys) expect(key).toMatch(/^api-[-0-9a-f]{36}$/);
    // The first message carries the id of the link. The result has none at its top level, hence
    // undefined.
    for (const { heard } of [one, other]) expect(heard.map((message) => message.id)).toEqual([id, undefined]);
  }
});

/** Notices that a command waits for its service. `notice` is undefined if a notice was withdrawn. */
const passingNotices = () =>
  sent.flatMap((one) =>
    one.type === 'commonPush' && one.functionName === 'passingNotice'
      ? [one.data as CommonPushes['passingNotice']]
      : [],
  );
/**
 * As text, the pushes can be searched for a phrase wherever it stands, and '[]' means that none
 * was sent.
 */
const notices = () => JSON.stringify(sent.filter(({ type }) => type === 'commonPush'));

// Follows one order through its stages and presses the link again at each: at the access question,
// while the order is awaited, at the certificate question, and while the result is being sent.
it('runs the order of a link once however often it is pressed, and shows what is open for it or what it does', async () => {
  // The service keeps its responses here and the test ends them by hand, so each stage lasts
  // exactly as long as the test needs.
  const heldBack: ServerResponse[] = [];
  const service = await aService((_, response) => void heldBack.push(response));
  const order = `quorvex://certificates/${service.url}/?id=a42`;
  // A repeated press asks nothing new. It only pushes the key of the running command, by which the
  // window can bring up the open question again.
  const isShownAgain = async (data: string) => {
    expect(await open(order)).toEqual([]);
    expect(sent).toContainEqual({ type: 'channelPush', channelName: 'commandRepeated', data });
    expect(notices()).toBe('[]');
  };
  const first = open(order);
  const access = await vi.waitUntil(() => questions()[0]);
  const { key } = access.parsedURL;
  await isShownAgain(key);

  answerAs(access, ALLOWED);
  const parameters = await vi.waitUntil(() => heldBack[0]);
  // Pressing again during a wait shows the notice at once through the function given to
  // setShowWait, so the test need not sit out the two seconds of silence.
  await open(order);
  expect(passingNotices()).toMatchObject([{ key, notice: { title: 'Программа ждёт веб-сервис' } }]);
  parameters.end(JSON.stringify({ result: { operation: 'export' } }));
  const asked = await vi.waitUntil(() => questions()[0]);
  // toEqual ignores undefined properties, so this matches a push whose notice is undefined, which
  // withdraws the notice shown before.
  expect(passingNotices().at(-1)).toEqual({ key });
  await isShownAgain(key);

  answerAs(asked, { isCanceled: false, certs: [] });
  const answer = await vi.waitUntil(() => heldBack[1]);
  await open(order);
  expect(passingNotices()).toMatchObject([{ key, notice: { title: 'Ответ передаётся веб-сервису' } }]);
  answer.end('{}');
  await first;
  // The notice was visible and the service took the result, so waitForService replaces it with a
  // finished one instead of withdrawing it.
  expect(passingNotices().at(-1)).toMatchObject({ key, notice: { isDone: true } });
  // The link was pressed five times by now, and still there are only two requests.
  expect(service.methods()).toEqual(['certificates.parameters', 'certificates.base64']);

  // Once the command has ended, the same link starts a new one, seen by a third request. It is
  // cancelled so that it does not run on into the next test.
  void open(order);
  await vi.waitUntil(() => heldBack[2]);
  await cancelServiceCommands();
});

// Requests without params ask for the order and get 503; those with params are answers. One of
// each must be heard, although both presses came together.
it('answers once, and tells the user once, when the order of a link that was pressed twice fails', async () => {
  const service = await aService(({ params }, response) => {
    if (!params) response.statusCode = 503;
    return {};
  });
  const order = `quorvex://certificates/${service.url}/?id=a42`;
  await Promise.all([open(order, { access: ALLOWED }), open(order, { access: ALLOWED })]);
  expect(service.heard.map(({ params }) => Boolean(params))).toEqual([false, true]);
  expect(notices().match(/сейчас не работает/g)).toHaveLength(1);
});

// Covers what the user reads about a service that refuses the order, refuses the result, or takes
// longer than the limit of silence.
it('says which service is silent, and what it says in place of an order', async () => {
  const refusal = { error: { message: 'Ссылка устарела' } };
  const refusing = await aService(({ params }, response) => {
    if (!params) response.statusCode = 500;
    return refusal;
  });
  await open(`quorvex://signandencrypt/${refusing.url}/?id=1`, { access: ALLOWED });
  expect(notices()).toContain(`Сервис ${new URL(refusing.url).host} отвечает: Ссылка устарела`);
  // Many services report errors with status 200.
  const ungrateful = await aService(({ params }) => (params ? refusal : VERSIONS));
  await open(`quorvex://diagnostics/${ungrateful.url}`, { access: ALLOWED, diagnostics: { action: true } });
  expect(notices()).toContain(`Сервис ${new URL(ungrateful.url).host} не принял ответ: Ссылка устарела`);
  // The refused result is not followed by a further error message to the same service.
  expect(ungrateful.heard).toHaveLength(2);

  // Responds after 2500 ms, past the 2000 ms after which waitForService shows its notice by
  // itself.
  const late = (response: ServerResponse) => void setTimeout(() => response.end('{}'), 2500);
  const silent = await aService(({ params }, response) => (params ? {} : late(response)));
  const slowToTake = await aService(({ params }, response) => (params ? late(response) : VERSIONS));
  // Messages to the service have a method, the download of the attachment has none. So the order
  // comes at once and the delay falls on the file, which must bring up the notice too.
  const withFile = await aService(({ method }, response) => {
    const file = { name: 'счёт.txt', url: `${withFile.url}/file` };
    return method ? { result: { props: { paramsData: { attachments: [file] } } } } : late(response);
  });
  const given = { access: ALLOWED, newLetter: { isCanceled: true }, diagnostics: { action: true } };
  await Promise.all([
    open(`quorvex://signandencrypt/${silent.url}/?id=1`, given),
    open(`quorvex://sendmail/${withFile.url}/?id=1`, given),
    open(`quorvex://diagnostics/${slowToTake.url}/?id=1`, given),
  ]);
  const told = passingNotices();
  for (const { url } of [silent, withFile, slowToTake]) {
    // The commands run together and their notices are mixed. The host in the text finds the key of
    // a command, and the key then finds the last notice of that command.
    const notice = told.find((one) => one.notice?.text?.includes(`Сервис ${new URL(url).host} ещё не `));
    const last = told.findLast(({ key }) => key === notice?.key);
    // Only the service that was slow to take a result ends with a finished notice. For the other
    // two the wait was for data, so their notices are withdrawn.
    expect(Boolean(last?.notice?.isDone)).toBe(url === slowToTake.url);
    expect(last?.notice?.text).toBeUndefined();
  }
});

// The same failure is worded twice: for the user with advice that depends on the cause, and for
// the service in the short form it can process. A 404 tells the user to begin the operation anew,
// a 503 to open the link later.
it('tells the user in his own language why an order has failed and what to do, and its service what it expects', async () => {
  const shown = () =>
    sent.flatMap((one) => {
      if (one.type !== 'commonPush' || one.functionName !== 'globalErrors') return [];
      return (one.data as CommonPushes['globalErrors']).errorMsgs.map(causeInWords);
    });
  const status = (code: number) => (response: ServerResponse) => void (response.statusCode = code);
  // Each case holds the reply to the request for the order, then what the user must read, then how
  // ErrorDescription must look.
  const cases: [(response: ServerResponse) => unknown, RegExp, RegExp][] = [
    [status(404), /^Сервис .* не знает этого заказа.* начните операцию/, /отвечает: 404$/],
    [status(503), /^Сервис .* сейчас не работает. Откройте ссылку позже/, /отвечает: 503$/],
    [
      () => ({ result: { operation: [] } }),
      /^Программа не понимает заказ .*начните/,
      /^Property "operation"/,
    ],
    [
      () => ({ error: { message: 'Order 1 is unknown.' } }),
      /отвечает: Order 1 is unknown\. Откройте/,
      /unknown\.$/,
    ],
  ];
  for (const [reply, cause, answer] of cases) {
    // The status helper only sets the code and returns undefined, which would leave the response
    // open. The empty object ends it.
    const service = await aService(({ params }, response) => (params ? {} : (reply(response) ?? {})));
    await open(`quorvex://signandencrypt/${service.url}/?id=1`, { access: ALLOWED });
    expect(shown()).toEqual([expect.stringMatching(cause)]);
    expect(service.heard.at(-1)!.params.ErrorDescription).toMatch(answer);
  }
  // Nothing is expected to listen on this port, so the connection is refused. No answers are
  // given, so a question at this point would keep the command from ending.
  await open('quorvex://diagnostics/https://127.0.0.1:1/?id=1');
  expect(shown()).toEqual([
    expect.stringMatching(/^Нет связи с .*не принимает соединения\. Откройте ссылку позже/),
  ]);
});

it('gives every order one answer when nothing comes of it', async () => {
  // Cancels the questions only after the callback that announces this one has returned, and gives
  // no answer itself, as when the window is lost.
  const lost = () => void setImmediate(cancelQuestions);
  // Each case names the command, the reply to its first request, the answers that differ from the
  // defaults, and the reason the service must hear.
  const cases: [string, unknown, Parameters<typeof open>[1], string][] = [
    ['diagnostics', VERSIONS, { diagnostics: { action: false } }, 'Access denied'],
    ['diagnostics', VERSIONS, { diagnostics: lost }, 'Operation canceled'],
    ['diagnostics', { result: { operation: [] } }, undefined, 'Property "operation" can`t empty'],
    ['diagnostics', 'nothing', undefined, 'Property "operation" can`t empty'],
    ['sendmail', {}, {}, 'Property "props" can`t empty'],
  ];
  for (const [command, reply, given, message] of cases) {
    const service = await aService(() => reply);
    await open(`quorvex://${command}/${service.url}/?id=1`, {
      access: ALLOWED,
      diagnostics: { action: true },
      ...given,
    });
    // Requests for the order have no params, so what is left are the answers. Matching one element
    // proves there was exactly one.
    const answers = service.heard.filter(({ params }) => params);
    expect(answers, message).toMatchObject([{ id: '1', params: canceled(message) }]);
    const notices = sent.filter(({ type }) => type === 'commonPush');
    // No notice for what the user has done on purpose.
    const isOwnWish = ['Operation canceled', 'Access denied'].includes(message);
    expect(notices).toHaveLength(isOwnWish ? 0 : 1);
  }
});

// Three orders are cancelled at different points: asked waits for the user, silent waits for its
// order, and late has already sent its result. The first two must report the cancellation, the
// third must not add one to its result.
it('answers an order that is called off, unless its answer is on the way already', async () => {
  const service = await aService(({ id, method, params }, response) => {
    if (id === 'silent' && !params) return undefined;
    // The service responds only after the command was cancelled.
    if (method === 'diagnostics.information') {
      // The response ends only after the cancellation has finished, so cancelling must not wait
      // for this response, or neither would end.
      void cancelServiceCommands().then(() => response.end('{}'));
      return undefined;
    }
    // Puts the id of the link into the order, because the result repeats it in its params. That is
    // how the result of late can be told apart below.
    return { id, result: VERSIONS.result };
  });
  const asking = await asksForVersions();
  const diagnostics = ({ parsedURL }: APIParams) =>
    parsedURL.hostname === asking.url ? undefined : { action: true };
  const order = (id: string) => {
    const { url } = id === 'asked' ? asking : service;
    return open(`quorvex://diagnostics/${url}/?id=${id}`, { access: ALLOWED, diagnostics });
  };
  await Promise.all(['asked', 'silent', 'late'].map(order));
  const heard = [...asking.heard, ...service.heard];
  const answers = heard.flatMap(({ id, params }) => (params ? [[id ?? params.id, params]] : []));
  expect(Object.fromEntries(answers)).toMatchObject({
    asked: canceled('App closed'),
    silent: canceled('App closed'),
    late: { VERSIONS: {} },
  });
  // Object.fromEntries merges entries with the same id, so a second answer for one order would go
  // unnoticed without this count.
  expect(answers).toHaveLength(3);
  expect(sent.filter(({ type }) => type === 'commonPush')).toEqual([]);
});

// Once a letter is sent, cancelling can no longer undo it. The service must hear of success, not
// of a cancellation, in both ways of losing the window.
it.each([
  ['closed', cancelServiceCommands],
  ['lost', cancelQuestions],
])('tells of a letter that has gone out while the window was %s', async (_, leave) => {
  const letter = { result: { props: { paramsData: { subject: 'Счёт' } } } };
  const service = await aService(({ params }) => (params ? {} : letter));
  const order = open(`quorvex://sendmail/${service.url}/?id=a42`, { access: ALLOWED });
  const begun = await vi.waitUntil(() => questions().find(({ kind }) => kind === 'newLetter'));
  // Must come before leave, so that the command already knows of the sent letter when its question
  // is cancelled.
  noteLetter(begun.parsedURL.key, Promise.resolve(true));
  await leave();
  // This answer arrives after the cancellation, and the service must still get a single message.
  answerAs(begun, { isCanceled: false });
  await order;
  expect(service.heard.filter(({ params }) => params)).toMatchObject([{ params: { status: 'success' } }]);
});

// 5000 opening tags without a closing one would nest 5000 levels deep. Of such a letter only the
// text is kept, in one plain paragraph.
it('passes on only the text of a letter that could block the window', async () => {
  const htmlContent = `${'<div>'.repeat(5000)}Счёт`;
  const service = await aService(({ params }) =>
    params ? {} : { result: { props: { paramsData: { htmlContent } } } },
  );
  await open(`quorvex://sendmail/${service.url}/?id=1`, { access: ALLOWED, newLetter: { isCanceled: true } });
  expect(questions().find(({ kind }) => kind === 'newLetter')?.question).toMatchObject({
    htmlContent: '<p>Счёт</p>',
  });
});

it('hears no endless answer to its end', async () => {
  // One mebibyte of spaces. JSON allows white space before a value, so the content alone gives no
  // reason to stop reading; only the size does.
  const part = Buffer.alloc(2 ** 20, ' ');
  const service = await aService(({ params }, response) => {
    if (params) return {};
    // Writes until the buffer is full and goes on at drain. The loop ends for good when the
    // connection is closed from the other side.
    const goOn = () => {
      while (!response.destroyed && response.write(part));
    };
    response.on('drain', goOn);
    goOn();
    return undefined;
  });
  await open(`quorvex://diagnostics/${service.url}`, { access: ALLOWED, diagnostics: { action: true } });
  expect(service.heard).toMatchObject([
    { method: 'diagnostics.parameters' },
    { params: { ErrorDescription: expect.stringContaining('больше') as string } },
  ]);
});

// Orders a and b share an unknown service and c has another. One access question must serve a and
// b, and the question for the other service must wait until the first is answered.
it('asks once for orders that come together from a service that nobody knows, and of one service at a time', async () => {
  const [service, other] = [await asksForVersions(), await asksForVersions()];
  const order = (id: string) => `quorvex://diagnostics/${service.url}/?id=${id}`;
  const diagnostics = { action: true };
  // Leaves the first question open for answerFirst and allows later ones, so all three commands
  // can line up behind it.
  const access = (asked: APIParams) => (asked === questions()[0] ? undefined : ALLOWED);
  const given = { diagnostics, access };
  const last = `quorvex://diagnostics/${other.url}/?id=c`;
  await Promise.all([open(order('a'), given), open(order('b'), given), open(last, given), answerFirst()]);
  expect(questions().filter(({ kind }) => kind === 'access')).toHaveLength(2);
  // Three orders with two messages each.
  expect(service.heard.length + other.heard.length).toBe(6);

  async function answerFirst() {
    const identified = () =>
      sent.filter((one) => one.type === 'mainRequest' && one.functionName === 'addPendingOperation');
    // Waits until six pending operations are announced and only one question is open, which shows
    // that the other commands have come this far without asking.
    await vi.waitUntil(() => identified().length === 6 && questions().length === 1);
    answerAs(questions()[0]!, ALLOWED);
  }
});

// The order comes from a file and its result goes to the folder named in localResultParams, so no
// service takes part. Allowing all local calls is passed to the main process; the third argument
// of open stands for that permission in the later runs.
it('asks about local calls, and writes their result where they say', async () => {
  const folder = join(homedir(), 'результаты');
  mkdirSync(folder);
  const file = join(folder, 'запрос.json');
  const props = { localResultParams: { savePath: `file://${folder}` } };
  // The file begins with a byte order mark, which JSON.parse rejects, so it has to be removed
  // before parsing. The operation is a plain string here, not a list.
  writeFileSync(file, `\ufeff${JSON.stringify({ id: '/7', result: { operation: 'VERSIONS', props } })}`);
  const order = `quorvex://diagnostics/file://${file}`;
  const approve = { approve: true, areAllLocalAPICallsAllowed: true };
  const asked = await open(order, { localApproval: approve, diagnostics: { action: true } });
  expect(asked).toEqual(['localApproval', 'diagnostics']);
  expect(sent).toContainEqual(
    expect.objectContaining({ functionName: 'setAreAllLocalAPICallsAllowed', data: true }),
  );
  expect(await open(order, { diagnostics: { action: true } }, true)).toEqual(['diagnostics']);
  // The slash of the id /7 becomes a dash in the file name, while the content keeps the id as it
  // was. The second run adds (1) instead of overwriting the first result.
  const names = ['diagnostics--7.json', 'diagnostics--7(1).json'];
  expect(readdirSync(folder).toSorted()).toEqual([...names, 'запрос.json'].toSorted());
  expect(JSON.parse(readFileSync(join(folder, names[0]!), 'utf8'))).toMatchObject({
    method: 'diagnostics.information',
    params: { id: '/7' },
  });

  // A network path is not opened, because that would send the user's login to another computer.
  expect(await open(`quorvex://diagnostics/file:///${file}`, {}, true)).toEqual([]);

  const refuse = { approve: false, areAllLocalAPICallsAllowed: false };
  expect(await open(order, { localApproval: refuse })).toEqual(['localApproval']);
  // A refusal is the user's own decision, so no error notice follows it.
  expect(sent.filter(({ type }) => type === 'commonPush')).toEqual([]);
});

// Only the recipients are taken from the mailto address: the list is split at the comma and %2B is
// decoded to a plus sign. The subject and the hidden copy in its query are dropped.
it('begins the letter that a link asks for', () => {
  const { paramsJson } = parseCommandUrl(
    'quorvex://sendMail/mailto:иван%2B1@почта.рф,b@c.ru?subject=x&bcc=d@e.ru',
  );
  expect(JSON.parse(paramsJson!)).toMatchObject({ to: ['иван+1@почта.рф', 'b@c.ru'], bcc: [], subject: '' });
});

it('tells the user what is wrong with an address, and asks nobody', async () => {
  const addresses = [
    'x quorvex://diagnostics/',
    'quorvex://diagnostics?token=secret',
    'quorvex://diagnostics/',
    'quorvex://diagnostics/file:///dev/zero',
    'quorvex://diagnostics/file://server/share',
    'quorvex://diagnostics/file:////server/share',
    'quorvex://diagnostics/file:///missing',
  ];
  // Each address must lead to exactly one message, the error notice. As the whole list is matched,
  // a question or a main request besides it would fail the test.
  for (const address of addresses) {
    expect(await open(address)).toEqual([]);
    const title = 'Ошибка обработки входящего Url';
    expect(sent, address).toMatchObject([{ functionName: 'globalErrors', data: { errorMsgs: [{ title }] } }]);
    expect(JSON.stringify(sent)).toMatch(/Программа не понимает эту ссылку|ENOENT/);
    // The notice must not repeat the query of a link, since it may hold a token.
    expect(JSON.stringify(sent)).not.toContain('secret');
  }
  expect(dataBase.certificateByTrustedService('null')).toBe('');
});
