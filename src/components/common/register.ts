import type { Area } from '../shell/area';
import { EllipsisTip } from './CutTextTip';

export default { dialogs: [EllipsisTip] } satisfies Area;
