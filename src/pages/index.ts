import { areas } from '../components/shell/areas';
import { loadParts } from '../components/shell/later';
import { renderApp } from '../components/shell/openWindow';

// The browser reads the rest on other processors while the first picture is drawn. A screen that is missing says so itself.
const rest = Promise.allSettled([loadParts()]);
await renderApp(areas, document.querySelector<HTMLElement>('#root')!, rest);
