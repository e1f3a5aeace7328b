import { withoutTokens } from '../storage/loggable'

/** Thrown when the account server answers a request with an error status. */
export class AccountRefusal extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    // Some servers quote the request in their message, including the access token.
    super(withoutTokens(message))
  }
}
