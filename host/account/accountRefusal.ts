import { withoutTokens } from '../storage/loggable'

/** The account server has answered, and the answer is no. */
export class AccountRefusal extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    // Some servers quote the request, with its token.
    super(withoutTokens(message))
  }
}
