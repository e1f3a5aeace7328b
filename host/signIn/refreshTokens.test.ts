/*
 * Checks `RefreshTokens` with a real `AuthSessionStore` and a simulated account that answers 401
 * to a used token. `start` saves a session with "refresh 1", and `renew` exchanges a token as a
 * page would. Since each success raises the number in the tokens by one, the numbers show how many
 * exchanges have reached the account.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { AuthSessionStore } from './authSessionStore'
import { RefreshTokens } from './refreshTokens'

/** An account that accepts each refresh token only once, as the real one does. */
function createAccount() {
  // The number of the one token that is accepted. Sending "refresh 1" returns "access 2" and
  // "refresh 2", and from then on only "refresh 2" works.
  let unused = 1
  return async (token: string) => {
    // Keeps the request running for a moment, so that simultaneous calls meet an unfinished
    // exchange.
    await new Promise((resolve) => setTimeout(resolve, 5))
    const session = { access_token: `access ${unused + 1}`, refresh_token: `refresh ${unused + 1}` }
    const json = token === `refresh ${unused}` ? { session } : { error: 'Used' }
    if ('session' in json) unused += 1
    return { status: 'session' in json ? 200 : 401, text: JSON.stringify(json), json }
  }
}

function start() {
  const saved = new AuthSessionStore(join(mkdtempSync(join(tmpdir(), 'session-')), 'auth-session.json'))
  const user = { id: 'ada' }
  saved.save({ accessToken: 'access 1', refreshToken: 'refresh 1', user, savedAt: 1 })
  const tokens = new RefreshTokens(saved)
  const ask = createAccount()
  const renew = (token: string, path = '/refresh') => tokens.exchangeOnce(token, path, ask)
  return { saved, tokens, renew, user }
}

test('a renewed session is saved even if its page has ended, and the next page gets the same answer', async () => {
  const { saved, tokens, renew, user } = start()
  const [first, second] = await Promise.all([renew('refresh 1'), renew('refresh 1')])
  // The third call comes after the exchange has ended. It still gets the first answer, because
  // "refresh 2" hasn't been used yet.
  expect([first.status, second, await renew('refresh 1')]).toEqual([200, first, first])
  expect(saved.read()).toMatchObject({ refreshToken: 'refresh 2', accessToken: 'access 2', user })

  expect((await renew('refresh 2')).status).toBe(200)
  // A page saves late with its first tokens. The chain leads from "refresh 1" over 2 to 3, and
  // only the tokens are replaced: the page's newer user data stays.
  const late = { accessToken: 'access 1', refreshToken: 'refresh 1', user: { id: 'ada', name: 'Ada' } }
  expect(tokens.withUnusedTokens(late)).toEqual({
    ...late,
    accessToken: 'access 3',
    refreshToken: 'refresh 3',
  })
})

test('several pages with one token never send it twice, and get the latest session', async () => {
  const { saved, renew } = start()
  // The paths differ, so the second call can't reuse the first answer. It waits for "refresh 2",
  // sends that, and so makes "refresh 3" the newest token.
  const [first, password] = await Promise.all([renew('refresh 1'), renew('refresh 1', '/add-password')])
  expect([first.status, password.status]).toEqual([200, 200])
  const latest = await renew('refresh 3')
  expect(latest.status).toBe(200)
  // Follows the chain from 1 over 2 to 3, whose answer has the newest token and came from the same
  // path. `toBe` proves that it is the same object, so nothing was sent again.
  expect(await renew('refresh 1')).toBe(latest)
  expect(saved.read()).toMatchObject({ refreshToken: 'refresh 4' })
})

test('a user who signs out during a renewal stays signed out', async () => {
  const { saved, renew } = start()
  const renewal = renew('refresh 1')
  // Runs while the account is still answering. The renewal then finds no refresh token in the file
  // and leaves the sign-out in place.
  saved.clear({ signedOutAt: 7 })
  await renewal
  expect(saved.read()).toEqual({ signedOutAt: 7 })
})

test('a failed renewal can be tried again', async () => {
  const { tokens, renew } = start()
  // This request never reaches the account, so "refresh 1" stays unused. The failed exchange must
  // be forgotten, or the next call would get the same rejection again.
  const offline = vi.fn().mockRejectedValue(new Error('No network'))
  await expect(tokens.exchangeOnce('refresh 1', '/refresh', offline)).rejects.toThrow('No network')
  expect((await renew('refresh 1')).status).toBe(200)
})
