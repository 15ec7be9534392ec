/*
 * Hands `EllipsisTip` to the shell as the dialog of this area.
 */
import type { Area } from '../shell/area';
import { EllipsisTip } from './text/EllipsisTip';

export default { dialogs: [EllipsisTip] } satisfies Area;
