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
  ['offers to move the library', {}, ['/new', 'Move Collection Library', true]],
  [
    'offers to use the library that the folder already has',
    { collections: 2 },
    ['/new', 'Use Existing Library', false],
  ],
  [
    'offers to move the library if an existing one may not be used',
    { collections: 2, mayAdoptLibrary: false },
    ['/new', 'Move Collection Library', true],
  ],
  ['asks nothing for the first folder', { current: null }, ['/new', undefined, false]],
  ['asks nothing for the same folder', { pick: '/old' }, ['/old', undefined, false]],
  ['changes nothing if the user declines', { agrees: false }, [null, 'Move Collection Library', undefined]],
  ['changes nothing if the user chooses no folder', { pick: null }, [null, undefined, undefined]],
])('%s', async (_, given, expected) => {
  expect(await choose(given)).toEqual(expected)
})
