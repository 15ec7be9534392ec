import { areas } from '../components/shell/areas';
import { loadParts } from '../components/shell/later';
import { openWindow } from '../components/shell/openWindow';

await openWindow(areas, document.querySelector<HTMLElement>('#root')!);
requestIdleCallback(() => void loadParts());
