// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { eventually } from '../../script/eventually'
import { createFakeBridge } from '../../shared/bridge/fake'
import { installBridge } from '../bridge'
import { answerAssistantRequests } from './assistantRequests'
import { appStore } from '../window/store/appStore'

test('an assistant hears of the TVs once, and of what the window cannot do', async () => {
  const { bridge, fire, callsTo } = createFakeBridge()
  installBridge(bridge)
  const { tvManagement, primaryTvIp } = appStore.getActions()
  tvManagement.setSelectedTVs([{ ip: '10.0.0.1', customName: 'Hall', modelName: 'QE55' }, { ip: '10.0.0.2' }])
  primaryTvIp.set('10.0.0.2')
  answerAssistantRequests()
  answerAssistantRequests()

  fire('assistant.onRendererRequest', { id: 1, op: 'listTvs', args: {} })
  fire('assistant.onRendererRequest', { id: 2, op: 'toString', args: {} })
  await eventually(() => expect(callsTo('assistant.respond')).toHaveLength(2))
  expect(callsTo('assistant.respond')).toEqual(
    expect.arrayContaining([
      [
        1,
        {
          result: {
            tvs: [
              { name: 'Hall', model: 'QE55', ip: '10.0.0.1', primary: false },
              { name: '10.0.0.2', model: null, ip: '10.0.0.2', primary: true },
            ],
          },
        },
      ],
      [2, { error: 'Unknown operation toString' }],
    ]),
  )
})
