import { expect, it, vi } from 'vitest';
import type { DescribedFile } from '../../types/messages';
import { createAppStore } from '../createAppStore';
import { reloadLocalDocuments } from './archive';
import { documentsSlice } from './documentsSlice';

/** Backend worker that sends one file at a time, and keeps only the rest of its last list. */
const worker = vi.hoisted(() => ({ folder: ['а'], rest: '', pause: undefined as Promise<void> | undefined }));
vi.mock('../requests/invokeBackend', () => ({
  invokeBackend: async (name: string, asked: { known?: string; mark: string; from: number }) => {
    const file = (path = '') => ({ path }) as DescribedFile;
    if (name === 'getMoreFiles') {
      await worker.pause;
      return asked.mark === worker.rest ? [file(worker.rest.split(' ')[asked.from])] : [];
    }
    const mark = worker.folder.join(' ');
    if (mark === asked.known) return { mark };
    worker.rest = mark;
    return { data: [file(worker.folder[0])], mark, count: worker.folder.length };
  },
}));

const store = createAppStore([documentsSlice]);
const reload = () => store.dispatch(reloadLocalDocuments());
const paths = () => store.getState().documents.localDocuments.map(({ path }) => path);
/** Delays the remaining files of a list until the returned function is called. */
function holdRest(): () => void {
  let goOn = () => {};
  worker.pause = new Promise((resolve) => (goOn = resolve));
  return () => goOn();
}

it('shows what lies in the folder when readings overtake each other', async () => {
  worker.folder = ['а', 'б'];
  await reload();
  const goOn = holdRest();
  worker.folder = ['а', 'б', 'в'];
  const slow = reload();
  // Another program deletes its new file again, so the old list is right.
  await Promise.resolve();
  worker.folder = ['а', 'б'];
  await reload();
  goOn();
  await slow;
  expect(paths()).toEqual(['а', 'б']);
});

it('reads the folder anew when the worker has ended in the middle of a list', async () => {
  worker.folder = ['г', 'д', 'е'];
  const goOn = holdRest();
  const reading = reload();
  await vi.waitFor(() => expect(worker.rest).toBe('г д е'));
  worker.rest = '';
  goOn();
  await reading;
  expect(paths()).toEqual(['г', 'д', 'е']);
});
