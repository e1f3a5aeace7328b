import type { Page } from 'playwright-core'
import { guest } from '../script/openOrvella'

/** Signs in the test user `guest` without the sign-in screen. The page must be reloaded afterwards. */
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
