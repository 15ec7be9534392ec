import type { WebApiWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { failure } from '../../failure';
import { reportEverywhere } from '../../report';
import { sendMessageToRenderer } from '../workerMessages';

/** Command URLs of web services. The commands themselves are not there yet: each is refused by name. */
export const webApiFunctions: WorkerHandlers<WebApiWorkerFunctions> = {
  handleAPICalls: ({ argv }) => {
    const url = argv.find((word) => word.toLowerCase().includes('quorvex://'));
    if (!url) return {};
    const error = failure({
      title: 'Команда веб-сервиса не выполнена',
      // The rest of the address may hold secrets of the service.
      text: `handleAPICalls: ${/quorvex:\/\/[a-z]*/i.exec(url)?.[0]}`,
      service: 'Кворвекс ГОСТ',
      operation: 'Команда веб-сервиса',
    });
    return { errorMsgs: [reportEverywhere(sendMessageToRenderer, error, {})] };
  },
};
