/**
 * No browser is installed, an administrator's policy forbids using it, or it fails: it does not start, opens no window, or keeps
 * crashing.
 */
export type Obstacle = 'missing' | 'forbidden' | 'failing';

/** The reason why no windows can be shown. */
export class ShellError extends Error {
  constructor(
    readonly obstacle: Obstacle,
    message: string,
    /** Only for "forbidden": the name of the browser policy, such as "HeadlessMode". */
    readonly policy?: string,
  ) {
    super(message);
  }
}

export const forbiddenBy = (policy: string): ShellError =>
  new ShellError('forbidden', `the browser's policy ${policy} forbids it`, policy);
