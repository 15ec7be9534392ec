import { expect, it, vi } from 'vitest';
import type { DescribedFile } from '../../types/messages';
import { createAppStore } from '../createAppStore';
import { reloadLocalDocuments } from './archive';
import { documentsSlice } from './documentsSlice';

/** The worker keeps the rest of one list only, which comes here file by file. */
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
/** Holds back the rest of lists until the result is called. */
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
  // Another program has taken back what it had laid there: the list is right as it stands.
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
