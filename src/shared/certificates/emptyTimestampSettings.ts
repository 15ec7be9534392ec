import type { TimestampSettings } from '../../types/processing';

/** No time stamps and no proxy. */
export const emptyTimestampSettings = (): TimestampSettings => ({
  timestampOnSign: false,
  timestampOnData: false,
  TSP: '',
  OCSP: '',
  useProxy: false,
  proxyAdress: '',
  proxyPort: '',
  proxyLogin: '',
  proxyPassword: '',
});
