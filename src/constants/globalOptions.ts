/** Boolean options for the whole program, stored in the table `user_params`. */
const GLOBAL_OPTIONS = [
  /** Requires that certificates of recipients allow key agreement instead of key encipherment. */
  'useEncKuPolicyKeyAgreement',
  /** Allows only ZODE TLS for connections to mail servers. */
  'strictZodeForMail',
  /** Allows only ZODE TLS for connections to web services. */
  'strictZodeForApi',
] as const;

export type GlobalOption = (typeof GLOBAL_OPTIONS)[number];

export const isGlobalOption = (name: string): name is GlobalOption =>
  GLOBAL_OPTIONS.some((option) => option === name);

export const isNotGlobalOption = (name: string): boolean => !isGlobalOption(name);
