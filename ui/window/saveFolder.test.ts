// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { createFakeBridge } from '../../shared/bridge/fake'
import type { AppSettings } from '../../shared/bridge/settings'
import { installBridge } from '../bridge'
import { chooseSaveFolder } from './saveFolder'

interface Case {
  current?: string | null
  pick?: string | null
  collections?: number
  agrees?: boolean
  mayAdoptLibrary?: boolean
}

async function choose({
  current = '/old',
  pick = '/new',
  collections = 0,
  agrees = true,
  mayAdoptLibrary = true,
}: Case) {
  const { bridge, callsTo } = createFakeBridge({
    file: { selectFolder: () => pick },
    library: {
      inspectFolder: () => ({ exists: true, hasLibrary: collections > 0, collectionCount: collections }),
    },
    dialog: { confirm: () => agrees },
    settings: { updateLibraryPreferences: () => ({ library: {} }) as AppSettings },
  })
  installBridge(bridge)
  const folder = await chooseSaveFolder(current, { mayAdoptLibrary })
  const [question] = callsTo('dialog.confirm').map(([options]) => (options as { title: string }).title)
  const [patch] = callsTo('settings.updateLibraryPreferences')
  return [folder, question, (patch?.[0] as { moveExistingLibrary: boolean } | undefined)?.moveExistingLibrary]
}

test.each<[string, Case, unknown[]]>([
  ['moves the library along', {}, ['/new', 'Move Collection Library', true]],
  ['takes the library that is there', { collections: 2 }, ['/new', 'Use Existing Library', false]],
  [
    'moves, where nothing may be taken',
    { collections: 2, mayAdoptLibrary: false },
    ['/new', 'Move Collection Library', true],
  ],
  ['asks nothing for the first folder', { current: null }, ['/new', undefined, false]],
  ['asks nothing for the same folder', { pick: '/old' }, ['/old', undefined, false]],
  ['sends nothing after a no', { agrees: false }, [null, 'Move Collection Library', undefined]],
  ['sends nothing without a choice', { pick: null }, [null, undefined, undefined]],
])('%s', async (_, given, expected) => {
  expect(await choose(given)).toEqual(expected)
})
