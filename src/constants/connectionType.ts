/** How a mail session protects its connection. */
export const ConnectionType = {
  ConnectionTypeClear: 0,
  ConnectionTypeStartTLS: 1,
  ConnectionTypeTLS: 2,
} as const;
export type ConnectionType = (typeof ConnectionType)[keyof typeof ConnectionType];
