import { expect, test } from 'vitest'
import { Chat } from '../chat'
import { automationTools } from './automationTools'
import type { ToolContext } from './toolContext'

test('an automation that clears the TV runs only after the AI app was told so and has confirmed it', async () => {
  const ran: string[] = []
  const sync = { type: 'sync-collection', params: { collectionId: 'c', clearExisting: true } }
  const schedules = [
    { id: 'clears', name: 'New week', action: { type: 'sequence', params: { steps: [sync] } } },
    { id: 'dims', name: 'Evening', action: { type: 'set-brightness', params: { value: 1 } } },
  ]
  const tools = automationTools({
    invoke: async (request: string, id: string) => {
      if (request === 'scheduler.getSchedules') return schedules
      ran.push(id)
    },
  } as unknown as ToolContext)
  const chat = new Chat()
  const run = (automation_id: string, more = {}) => tools.run_automation!({ automation_id, ...more }, chat)

  expect(await run('dims')).toMatchObject({ ran: 'dims' })
  const warning = { ran: null, would_delete: expect.stringContaining('My Photos') }
  expect(await run('clears', { confirm: true })).toMatchObject(warning)
  expect(await run('clears', { confirm: true })).toMatchObject({ ran: 'clears' })
  expect(await run('clears')).toMatchObject(warning)
  expect(ran).toEqual(['dims', 'clears'])
})

test('while a long automation is running, the AI app is told so, instead of waiting until it gives up', async () => {
  const invoke = (request: string) =>
    request === 'scheduler.runNow' ? new Promise(() => {}) : Promise.resolve([])
  const tools = automationTools({ invoke } as unknown as ToolContext, 10)
  expect(await tools.run_automation!({ automation_id: 'syncs' }, new Chat())).toMatchObject({
    still_running: true,
  })
})
