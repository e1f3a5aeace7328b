// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { createFakeBridge } from '../../shared/bridge/fake'
import { LIBRARY_AWAY_MESSAGE } from '../../shared/bridge/library'
import type { AppSettings } from '../../shared/bridge/settings'
import { codedError } from '../../shared/errorCodes'
import { installTestBridge } from '../bridge'
import { letUserChangeSaveFolder } from './letUserChangeSaveFolder'
import { toUserMessage } from './toUserMessage'

interface Case {
  current?: string | null
  pick?: string | null
  collections?: number
  agrees?: boolean
  isAway?: boolean
  isDiskFull?: boolean
  isShared?: boolean
}

async function choose({
  current = '/old',
  pick = '/new',
  collections = 0,
  agrees = true,
  isAway = false,
  isDiskFull = false,
  isShared = false,
}: Case) {
  const { bridge, callsTo } = createFakeBridge({
    file: { selectFolder: () => pick },
    library: {
      inspectFolder: () => ({ exists: true, hasLibrary: collections > 0, collectionCount: collections }),
      hasOtherComputers: () => isShared,
      copyCollectionsTo() {
        if (isDiskFull) throw new Error('ENOSPC: no space left on device, copyfile')
      },
    },
    dialog: { confirm: () => agrees },
    settings: {
      updateLibraryPreferences(patch) {
        if (isAway && patch.moveExistingLibrary) throw codedError('LIBRARY_AWAY', LIBRARY_AWAY_MESSAGE)
        return { library: {} } as AppSettings
      },
    },
  })
  installTestBridge(bridge)
  const folder = await letUserChangeSaveFolder(current, () => {}).catch(toUserMessage)
  const question = callsTo('dialog.confirm')
    .map(([options]) => (options as { title: string }).title)
    .at(-1)
  const patch = callsTo('settings.updateLibraryPreferences').at(-1)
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
    'offers to copy the library if other computers use it',
    { isShared: true },
    ['/new', 'Copy Collection Library', true],
  ],
  [
    'offers to begin a new library if the old one is on a drive that is away',
    { isAway: true },
    ['/new', 'Library Not Available', false],
  ],
  [
    'stays in the old folder if the other library has no room for its photos',
    { collections: 2, isDiskFull: true },
    ['Your disk is full. Free up some space, then try again.', 'Use Existing Library', undefined],
  ],
  ['asks nothing for the first folder', { current: null }, ['/new', undefined, false]],
  ['asks nothing for the same folder', { pick: '/old' }, ['/old', undefined, false]],
  ['changes nothing if the user declines', { agrees: false }, [null, 'Move Collection Library', undefined]],
  ['changes nothing if the user chooses no folder', { pick: null }, [null, undefined, undefined]],
])('%s', async (_, given, expected) => {
  expect(await choose(given)).toEqual(expected)
})
