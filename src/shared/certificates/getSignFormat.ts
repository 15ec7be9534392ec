import { cadesTypeNameByValue } from '../../constants/cadesTypes';

/** The name of a signature's format, for tables and reports. */
export function getSignFormat(sign: {
  readonly isCades?: boolean;
  readonly cadesType?: number;
  readonly signFormat?: string;
}): string {
  if (sign.isCades) return cadesTypeNameByValue(sign.cadesType);
  return sign.signFormat || 'CAdES-BES';
}
