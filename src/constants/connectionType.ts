/** Encryption of the connection to a mail server. */
export const ConnectionType = {
  ConnectionTypeClear: 0,
  ConnectionTypeStartTLS: 1,
  ConnectionTypeTLS: 2,
} as const;
export type ConnectionType = (typeof ConnectionType)[keyof typeof ConnectionType];
