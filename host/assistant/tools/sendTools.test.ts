import { expect, test } from 'vitest'
import { Chat } from '../chat'
import { sendTools } from './sendTools'
import type { ToolContext } from './toolContext'

test('while a TV still gets other pictures, the AI app is told so, instead of waiting until it gives up', async () => {
  const context = {
    artChoices: { begin: () => null },
    known: new Map(),
    tv: { connectTvOfChat: () => new Promise(() => {}) },
  } as unknown as ToolContext
  const image_url = 'https://museum.example/sea.jpg'
  expect(await sendTools(context, 10).send_art_to_tv!({ image_url }, new Chat())).toMatchObject({
    still_running: true,
  })
})
