import { messageOf } from '../../shared/messageOf'
import { textSection, type SlackMessage } from './slackMessage'

const SLACK_BLOCKS_PER_MESSAGE = 40

/**
 * Posts a message in the developers' chat. A message that is too long for Slack is split into several. Throws if
 * posting fails.
 */
export async function postToSlack(
  { blocks }: SlackMessage,
  webhook: string,
  timeoutMs: number,
): Promise<void> {
  const count = Math.ceil(blocks.length / SLACK_BLOCKS_PER_MESSAGE)
  for (let i = 0; i < count; i++) {
    const run = blocks.slice(i * SLACK_BLOCKS_PER_MESSAGE, (i + 1) * SLACK_BLOCKS_PER_MESSAGE)
    if (i > 0) run.unshift(textSection(`*Desktop Diagnostic Report (continued ${i + 1}/${count})*`))
    await post({ blocks: run }, webhook, timeoutMs)
  }
}

async function post(message: SlackMessage, webhook: string, timeoutMs: number): Promise<void> {
  const answer = await fetch(webhook, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(message),
    signal: AbortSignal.timeout(timeoutMs),
  })
  if (!answer.ok) throw new Error(`Slack webhook failed (${answer.status}): ${await answer.text()}`)
}

/** Removes the webhook's address from an error message. The address is a secret: posting needs no other credentials. */
export function errorMessageWithoutWebhook(webhook: string, error: unknown): string {
  const message = messageOf(error)
  const path = webhook.replace(/^\w+:\/\/[^/]*/, '')
  return [webhook, path]
    .filter(Boolean)
    .reduce((text, secret) => text.replaceAll(secret, '[webhook]'), message)
}
