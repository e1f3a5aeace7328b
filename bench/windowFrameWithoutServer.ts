import type { Page } from 'playwright-core'
import { guest, openOrvella } from '../script/openOrvella'
import { compareWithBaseline, type Comparison } from './compareWithBaseline'

/**
 * Opening the window for a signed-in user while the account server doesn't answer at all. Baseline: opening the window
 * while the server answers at once.
 */
export async function measureWindowFrameWithoutServer(): Promise<Comparison> {
  const { page, account, end } = await openOrvella()
  try {
    await signInThroughStorage(page, account.origin)
    const silence = () => account.fault('/api/*', { silent: 'at once' })
    return await compareWithBaseline(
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

export async function signInThroughStorage(page: Page, server: string): Promise<void> {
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

/** Reloads the page and waits until the title bar and the sidebar are there. Their content may still be missing. */
async function reload(page: Page): Promise<void> {
  await page.reload({ waitUntil: 'commit' })
  await page.locator('.main-content').waitFor()
}
