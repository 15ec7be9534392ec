import { areas } from '../components/shell/areas';
import { openWindow } from '../components/shell/openWindow';

await openWindow(areas, document.querySelector<HTMLElement>('#root')!);
