// @vitest-environment jsdom
import { act } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { COMMON_PUSH, type PageRequest } from '../../types/messages';
import type { Area } from './area';
import { renderApp } from './renderApp';

it('hears what the main process tells while the window is still being opened', async () => {
  const listeners = new Map<string, (data: unknown) => void>();
  const asked: [string, PageRequest][] = [];
  vi.stubGlobal('quorvex', {
    isFrameless: true,
    getFromMain: (name: string, listener: (data: unknown) => void) => listeners.set(name, listener),
    removeAllListeners: (name: string) => listeners.delete(name),
    sendToMain: (name: string, request: PageRequest) => asked.push([name, request]),
  });
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe(): void {}
      disconnect(): void {}
    },
  );
  const heard = vi.fn();
  const area: Area = { pushes: { globalErrors: heard } };
  const answerAll = () => {
    // Emptying the queue while reading it answers each request once. The reply goes to the
    // listener whose channel name contains the request's id.
    for (const [, { id }] of asked.splice(0)) {
      [...listeners].find(([name]) => name.includes(id))?.[1]({ result: [] });
    }
  };

  const opened = renderApp([area], document.body.appendChild(document.createElement('div')));
  // Nothing is awaited since `renderApp` was called, so the store does not exist yet. The listener
  // is found here only if `renderApp` subscribes before its first `await`.
  listeners.get(COMMON_PUSH)!({ functionName: 'globalErrors', data: { errorMsgs: [] } });
  await act(async () => {
    // Requests come in turn, with `pageReady` sent only after rendering, so one round of answers
    // would leave `opened` pending.
    const answering = setInterval(answerAll, 10);
    await opened.finally(() => clearInterval(answering));
  });
  expect(heard).toHaveBeenCalledOnce();
});
