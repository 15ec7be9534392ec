/*
 * Drives the router with event emitters in place of processes, so no worker runs and the tests
 * decide when a message or `close` arrives. The helpers record what each worker was sent, what the
 * page was told and which calls were lost. The tests then compare these records, whose order
 * matters as much as their content.
 */
import type { ChildProcess } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { expect, it } from 'vitest';
import type { BackendCall, WorkerMessage } from '../../types/messages';
import { WorkerRouter } from './WorkerRouter';

/**
 * `connected` must be true, because the router skips a worker whose channel is closed. `heard`
 * keeps just the call ids, in the order of sending.
 */
function aWorker() {
  const heard: string[] = [];
  const send = (call: BackendCall) => void heard.push(call.callId);
  const child = Object.assign(new EventEmitter(), { connected: true, send }) as unknown as ChildProcess;
  return { child, heard, says: (message: WorkerMessage) => child.emit('message', message) };
}

function aRouter() {
  const told: [string, unknown][] = [];
  const lost: (readonly string[])[] = [];
  const router = new WorkerRouter({
    sendToPage: (name, data) => told.push([name, data]),
    isMainRequest: (_name): _name is never => false,
    runMainRequest: () => {},
    onWorkerLost: (_, calls) => lost.push(calls),
  });
  return { router, told, lost };
}

const call = (callId: string): BackendCall => ({ functionName: 'getGlobalOption', callId, params: 'x' });
const result = (callId: string, value?: unknown, functionName = 'getGlobalOption'): WorkerMessage => ({
  type: 'result',
  result: { functionName, callId, result: value },
});

it('gives each call its one answer, also to calls made before the worker is there', async () => {
  const { router, told } = aRouter();
  router.callFromPage(call('1'));
  const worker = aWorker();
  router.setupBackendApiRetranslator(worker.child, 'backend');
  router.callFromPage(call('2'));
  const own = router.callBackendApiFromMain('getGlobalOption', 'x');
  // Call 1 was kept until the worker was connected, so it comes first. The third id is generated
  // by the router for its own call, hence the pattern.
  expect(worker.heard).toEqual(['1', '2', expect.stringMatching(/^\d+-\d+$/)]);

  // Calls of different functions may have the same id.
  router.callFromPage({ functionName: 'getCerts', callId: '2' });

  worker.says(result(worker.heard[2]!, 'own'));
  // The second answer to call 1 finds no open entry and is dropped, so the page hears of it once.
  // Answering 2 before 1 shows that the order of the calls does not matter.
  for (const id of ['2', '1', '1']) worker.says(result(id));
  worker.says(result('2', [], 'getCerts'));
  expect(told.map(([name]) => name)).toEqual([
    'workerReply::getGlobalOption2',
    'workerReply::getGlobalOption1',
    'workerReply::getCerts2',
  ]);
  expect(await own).toMatchObject({ result: 'own' });
});

it('after restarts of one worker hears the other once, and reaches each once', () => {
  const { router, told } = aRouter();
  const mailer = aWorker();
  router.setupBackendApiRetranslator(mailer.child, 'mailer');
  const [first, second] = [aWorker(), aWorker()];
  router.setupBackendApiRetranslator(first.child, 'backend');
  router.setupBackendApiRetranslator(second.child, 'backend');
  // The old child closes after its successor is connected. This must not unset the new backend, or
  // call 3 below would wait instead of being sent.
  first.child.emit('close');

  const push: WorkerMessage = { type: 'commonPush', functionName: 'globalErrors', data: { errorMsgs: [] } };
  mailer.says(push);
  expect(told).toEqual([[expect.any(String), push]]);
  router.callFromPage(call('3'));
  router.callFromPage({
    functionName: 'targetedToListener',
    callId: 'question',
    params: true,
    targeted: true,
  });
  // Calls of the page go to the mailer as well as to the current backend. The replaced child gets
  // nothing.
  expect([first, second, mailer].map(({ heard }) => heard)).toEqual([
    [],
    ['3', 'question'],
    ['3', 'question'],
  ]);
});

it('lets no call wait for a worker while the program quits, or for one that has ended', () => {
  const { router, told, lost } = aRouter();
  const brokenOff = { errorMsgs: [{ title: 'Операция прервана: фоновый процесс не запускается' }] };
  router.callFromPage(call('1'));
  // Call 1 was already waiting and is broken off here. Call 2 comes later and fails as soon as it
  // is registered.
  router.beginQuitting();
  router.callFromPage(call('2'));
  expect(told).toMatchObject([
    ['workerReply::getGlobalOption1', brokenOff],
    ['workerReply::getGlobalOption2', brokenOff],
  ]);
  router.stay();
  router.callFromPage(call('3'));
  const worker = aWorker();
  router.setupBackendApiRetranslator(worker.child, 'backend');
  expect(worker.heard).toEqual(['3']);
  // Call 3 was sent but not answered, so the end of its worker both reports its function name as
  // lost and gives the page a reply.
  worker.child.emit('close');
  expect([lost, told.at(-1)![0]]).toEqual([[['getGlobalOption']], 'workerReply::getGlobalOption3']);
});
