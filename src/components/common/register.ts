import type { Area } from '../shell/area';
import { CutTextTip } from './CutTextTip';

export default { dialogs: [CutTextTip] } satisfies Area;
