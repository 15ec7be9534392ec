/** An error of a command. The web service that has sent the command gets its message. */
export class ApiFailure extends Error {
  override name = 'ApiFailure';

  constructor(
    /** The step that has failed, such as "certificates.import". The answer to the service contains it. */
    readonly method: string,
    message: string,
    /** URL for the answer, if it is not the `responseUrl` of the command. */
    readonly url?: string,
    /** The message in the user's language. */
    readonly explanation?: string,
    /** The cause is on this computer, such as a full disk, so the service cannot help. */
    readonly isOwnFault = false,
  ) {
    super(message);
  }
}

/** The parameters of a command are wrong. The journal gets an additional record with `explanation`. */
export class InvalidParameters extends ApiFailure {
  override name = 'InvalidParameters';

  constructor(
    method: string,
    message: string,
    override readonly explanation: string,
  ) {
    super(method, message, undefined, explanation);
  }
}

/** The results did not reach the service or local caller, or it is unknown whether they did. `message` has the reason. */
export class NotDelivered extends Error {
  override name = 'NotDelivered';

  constructor(
    message: string,
    /** Tells the user where the results are saved. Never sent to the service. */
    readonly place?: string,
  ) {
    super(message);
  }
}

/** The user has cancelled the command. The service is informed, but no notice is shown. */
export const CANCELED = 'Operation canceled';
/** The user has closed the window or the program. */
export const CLOSED = 'App closed';
export const DENIED = 'Access denied';
