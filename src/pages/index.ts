import { areas } from '../components/shell/areas';
import { loadParts } from '../components/shell/lazyParts';
import { renderApp } from '../components/shell/renderApp';

// Load the code of the other screens while the first one is drawn. If that fails, each missing screen shows an error itself.
const rest = Promise.allSettled([loadParts()]);
await renderApp(areas, document.querySelector<HTMLElement>('#root')!, rest);
