import { expect, it } from 'vitest';
import { PendingOperations } from './PendingOperations';

const operation = (key: string, id: string, responseUrl?: string) => ({
  method: 'sign',
  parsedURL: { key, id, responseUrl },
});

it('answers the waiting services at each closing, and for a worker that has ended once more and never again', async () => {
  const posted: string[] = [];
  const waiting = new PendingOperations((url, body) => {
    posted.push(`${url} ${body}`);
    return Promise.reject(new Error('the service is away'));
  });
  const [backend, mailer] = [{}, {}];
  waiting.add(operation('one', '1', 'https://a'), backend);
  waiting.add(operation('two', '2'), backend);
  waiting.add(operation('three', '1', 'https://b'), mailer);
  waiting.setMethod('three', 'verify');
  const answer = (url: string, method: string, id: string) =>
    `${url} {"jsonrpc":"2.0","method":"${method}","id":"${id}",` +
    `"params":{"status":"Canceled","Error":true,"ErrorDescription":"App closed"}}`;
  const [first, other] = [answer('https://a', 'sign', '1'), answer('https://b', 'verify', '1')];

  await waiting.answerClosed();
  expect(posted.splice(0)).toEqual([first, other]);
  await waiting.forget(backend);
  expect(posted.splice(0)).toEqual([first]);
  await waiting.answerClosed();
  waiting.remove('three');
  await waiting.answerClosed();
  expect(posted).toEqual([other]);
});
