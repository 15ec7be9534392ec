import { areas } from '../components/shell/areas';
import { loadParts } from '../components/shell/lazyParts';
import { renderApp } from '../components/shell/renderApp';

// The browser reads the rest on other processors while the first picture is drawn. A screen that is missing says so itself.
const rest = Promise.allSettled([loadParts()]);
await renderApp(areas, document.querySelector<HTMLElement>('#root')!, rest);
