/** Boolean options for the whole program, stored in the table `user_params`. */
const GLOBAL_OPTIONS = [
  /** Certificates of recipients must have the key usage "key agreement". Without this option, it is "key encipherment". */
  'useEncKuPolicyKeyAgreement',
  /** Allows only TLS with the national ZODE cipher suites for connections to mail servers. */
  'strictZodeForMail',
  /** Allows only TLS with the national ZODE cipher suites for connections to web services. */
  'strictZodeForApi',
] as const;

export type GlobalOption = (typeof GLOBAL_OPTIONS)[number];

export const isGlobalOption = (name: string): name is GlobalOption =>
  GLOBAL_OPTIONS.some((option) => option === name);

export const isNotGlobalOption = (name: string): boolean => !isGlobalOption(name);
