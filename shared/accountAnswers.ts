export const ACCOUNT_OUT_OF_REACH_MESSAGE =
  "Orvella's server can't be reached. Check your internet connection."

/**
 * Whether an answer is a web page. The account server never answers a request of Orvella with one, so the page is from
 * another server, for example a hotel's login page.
 */
export const isWebPage = (body: unknown): boolean => typeof body === 'string' && /^\s*</.test(body)
