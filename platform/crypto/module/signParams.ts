import type { CallerTimestampOptions } from '../provider/signing';
import { BaseObject } from './baseObject';
import { ConnectionSettings, connectionOf } from './connectionSettings';
import { CadesType, StampType } from './enums';

/** Options for the time stamps of a signature that is made without `CadesParams`. */
export class TimestampParams extends BaseObject {
  /** `StampType` flags. Only `stContent` and `stSignature` have an effect. */
  stampType = 0;
  connSettings = new ConnectionSettings();

  constructor() {
    super({});
  }
}

/** The level of a CAdES signature and the services that it needs. */
export class CadesParams extends BaseObject {
  cadesType = CadesType.ctCadesXLT1;
  connSettings = new ConnectionSettings();
  ocspSettings = new ConnectionSettings();

  constructor() {
    super({});
  }
}

const LEVELS = {
  [CadesType.ctCadesT]: 'T',
  [CadesType.ctCadesXLT1]: 'XLT1',
  [CadesType.ctCadesA]: 'A',
} as const;

/** Converts the parameters of a new signature. Undefined if it gets neither time stamps nor revocation data. */
export function toTimestampOptions(
  params: CadesParams | TimestampParams | undefined,
): CallerTimestampOptions | undefined {
  const level = params instanceof CadesParams ? LEVELS[params.cadesType] : 'BES';
  if (!params || !level || (params instanceof TimestampParams && !params.stampType)) return undefined;
  const timeStampService = connectionOf(params.connSettings);
  if (!timeStampService) throw new Error('Не задан адрес службы штампов времени');
  if (params instanceof CadesParams) {
    const ocspService = connectionOf(params.ocspSettings);
    return { level, timeStampService, ocspService };
  }
  return {
    level,
    stampContent: (params.stampType & StampType.stContent) !== 0,
    stampSignature: (params.stampType & StampType.stSignature) !== 0,
    timeStampService,
  };
}
