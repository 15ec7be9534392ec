/** No browser is installed; an administrator's policy holds it back; or it does not stay alive. */
export type Obstacle = 'missing' | 'forbidden' | 'failing';

/** Why this shell can show no windows. */
export class ShellError extends Error {
  constructor(
    readonly obstacle: Obstacle,
    message: string,
    /** The browser's name for the policy that forbids it. */
    readonly policy?: string,
  ) {
    super(message);
  }
}

/** The browser goes by a policy of the administrator's. */
export const forbiddenBy = (policy: string): ShellError =>
  new ShellError('forbidden', `the browser's policy ${policy} forbids it`, policy);
