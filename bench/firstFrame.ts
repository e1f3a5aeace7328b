import type { Page } from 'playwright-core'
import { guest, openOrvella } from '../script/openOrvella'
import { compare, type Comparison } from './compare'

/**
 * A window in which somebody is signed in opens while the account server says nothing at all. The least is the same
 * window with a server that answers at once.
 */
export async function firstFrameWithoutServer(): Promise<Comparison> {
  const { page, account, end } = await openOrvella()
  try {
    await signIn(page, account.origin)
    const silence = () => account.fault('/api/*', { silent: 'at once' })
    return await compare(
      10,
      async () => {
        const mend = silence()
        await reload(page)
        mend()
      },
      () => reload(page),
    )
  } finally {
    await end()
  }
}

export async function signIn(page: Page, server: string): Promise<void> {
  const answer = await fetch(`${server}/api/auth/login`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(guest),
  })
  const { session, user } = (await answer.json()) as {
    session: Record<string, string>
    user: unknown
  }
  await page.evaluate(
    (values) => {
      for (const [key, value] of Object.entries(values)) localStorage.setItem(key, value)
    },
    {
      auth_token: session.access_token!,
      refresh_token: session.refresh_token!,
      auth_user: JSON.stringify(user),
      auth_session_saved_at: String(Date.now()),
    },
  )
}

/** Until the frame is there: what fills it may come later. */
async function reload(page: Page): Promise<void> {
  await page.reload({ waitUntil: 'commit' })
  await page.locator('.main-content').waitFor()
}
