import { areas } from '../components/shell/areas';
import { loadParts } from '../components/shell/later';
import { openWindow } from '../components/shell/openWindow';

const opened = openWindow(areas, document.querySelector<HTMLElement>('#root')!);
// The browser reads them on other processors while the first picture is drawn: they are there when it is seen.
void loadParts();
await opened;
