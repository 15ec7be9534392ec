/** Why a command has failed, as its service is told. */
export class ApiFailure extends Error {
  override name = 'ApiFailure';

  constructor(
    /** The step that the answer belongs to, such as "certificates.import". */
    readonly method: string,
    message: string,
    /** Where the answer goes, when not to the address that the command came with. */
    readonly url?: string,
    /** The same in the user's own language. */
    readonly explanation?: string,
    /** The cause lies on this computer, as a full disk does: the service cannot help. */
    readonly isOwnFault = false,
  ) {
    super(message);
  }
}

/** The parameters of an order are wrong, which the user has a notice of its own for. */
export class WrongOrder extends ApiFailure {
  override name = 'WrongOrder';

  constructor(
    method: string,
    message: string,
    override readonly explanation: string,
  ) {
    super(method, message, undefined, explanation);
  }
}

/** What was made for a caller has not reached him, or nobody knows whether it has. The message says why. */
export class NotDelivered extends Error {
  override name = 'NotDelivered';

  constructor(
    message: string,
    /** A sentence that tells the user, and him alone, where it lies. */
    readonly place?: string,
  ) {
    super(message);
  }
}

/** The user has changed his mind: the service hears it, and nobody else. */
export const CANCELED = 'Operation canceled';
/** The user has closed the window or the program. */
export const CLOSED = 'App closed';
export const DENIED = 'Access denied';
