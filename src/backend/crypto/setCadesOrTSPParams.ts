/*
 * Translates the user's signing settings into the parameters object of the signature. A CAdES
 * standard takes precedence and returns early, so the time stamp flags of `settingsCMS` count only
 * without one. Both branches get their time stamp service from `stampService`.
 */
import { cms, utils } from '../../../platform/crypto';
import type { SignParams, TimestampSettings } from '../../types/processing';

const { ctCadesT, ctCadesXLT1, ctCadesA } = cms.CadesType;
const { stContent, stSignature } = cms.StampType;

const CADES_TYPES: Readonly<Record<string, cms.CadesType>> = {
  'CAdES-T': ctCadesT,
  'CAdES-XLT1': ctCadesXLT1,
  'CAdES-A': ctCadesA,
};

/** The value of `ProxyAuthType` for a login with name and password. */
const LOGIN = 1;

/**
 * Sets which time stamps and revocation data are added to the signature, and which services provide them. A plain signature needs
 * none.
 */
export function setCadesOrTSPParams(signedData: cms.SignedData, signParams: SignParams): void {
  const { signatureStandard = '', settingsCMS, settingsCAdES = {} } = signParams;
  // Undefined for a missing or unlisted standard, which leads to the CMS branch below.
  const cadesType = CADES_TYPES[signatureStandard];
  if (cadesType) {
    const params = new cms.CadesParams();
    params.cadesType = cadesType;
    params.connSettings = stampService(settingsCAdES);
    if (settingsCAdES.OCSP) params.ocspSettings = connection(settingsCAdES.OCSP);
    signedData.signParams = params;
    return;
  }
  // The stamp types are bit flags: with both settings on, the result asks for both stamps. With
  // neither it is 0, and `signParams` stays untouched.
  const stampType =
    (settingsCMS.timestampOnData ? stContent : 0) | (settingsCMS.timestampOnSign ? stSignature : 0);
  if (stampType === 0) return;
  const params = new cms.TimestampParams();
  params.stampType = stampType;
  params.connSettings = stampService(settingsCMS);
  signedData.signParams = params;
}

function connection(address: string): utils.ConnectionSettings {
  const settings = new utils.ConnectionSettings();
  settings.Address = address;
  return settings;
}

function stampService(from: TimestampSettings): utils.ConnectionSettings {
  const settings = connection(from.TSP ?? '');
  // Proxy settings are ignored if there is no service address.
  if (!from.TSP || !from.useProxy) return settings;
  const { proxyAdress = '', proxyPort, proxyLogin = '', proxyPassword = '' } = from;
  // "proxy" with port 3128 becomes "proxy:3128".
  settings.ProxyAddress = proxyPort ? `${proxyAdress}:${proxyPort}` : proxyAdress;
  settings.ProxyUserName = proxyLogin;
  settings.ProxyPassword = proxyPassword;
  // A name without a password, or the reverse, leaves the default type.
  if (proxyLogin && proxyPassword) settings.ProxyAuthType = LOGIN;
  return settings;
}
