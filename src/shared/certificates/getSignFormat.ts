/*
 * Takes the name from `cadesType` for CAdES signatures, ignoring `signFormat`; otherwise an empty
 * `signFormat` becomes CAdES-BES.
 */
import { cadesTypeNameByValue } from '../../constants/cadesTypes';

export function getSignFormat(sign: {
  readonly isCades?: boolean;
  readonly cadesType?: number;
  readonly signFormat?: string;
}): string {
  if (sign.isCades) return cadesTypeNameByValue(sign.cadesType);
  return sign.signFormat || 'CAdES-BES';
}
