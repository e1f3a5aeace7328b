/** The account server has answered, and the answer is no. */
export class AccountRefusal extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}
