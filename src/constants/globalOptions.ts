/** Switches that hold for the whole workstation, kept among the user's parameters. */
const GLOBAL_OPTIONS = [
  /** Recipients' certificates must allow key agreement in place of key encipherment. */
  'useEncKuPolicyKeyAgreement',
  /** Mail connections use ZODE TLS only. */
  'strictZodeForMail',
  /** Answers to web services use ZODE TLS only. */
  'strictZodeForApi',
] as const;

export type GlobalOption = (typeof GLOBAL_OPTIONS)[number];

export const isGlobalOption = (name: string): name is GlobalOption =>
  GLOBAL_OPTIONS.some((option) => option === name);

export const isNotGlobalOption = (name: string): boolean => !isGlobalOption(name);
