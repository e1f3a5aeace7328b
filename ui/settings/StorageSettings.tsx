import { useState } from 'react'
import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'
import { Button } from '../parts/Button'
import { Card } from '../parts/Card'
import { Row } from '../parts/Row'
import { letUserChangeSaveFolder } from '../window/letUserChangeSaveFolder'
import { useStoreActions, useStoreState } from '../appStore'
import { fixableReasonOr } from '../window/toUserMessage'
import { formatCacheSize } from './formatCacheSize'
import { PictureSettings } from './PictureSettings'

export async function readCacheSizeOrZero(): Promise<number> {
  try {
    return (await hostBridge.tvArt.getThumbnailCacheStats()).sizeBytes
  } catch (error) {
    console.error('Failed to load thumbnail cache size:', error)
    return 0
  }
}

export function StorageSettings({ initialCacheSize }: { initialCacheSize: number }) {
  const keepsCopies = useStoreState((state) => state.saveLocallyEnabled.value)
  return (
    <Card title="Storage">
      <PictureSettings card="Storage" />
      {keepsCopies && <SaveLocation />}
      <ThumbnailCache initialSize={initialCacheSize} />
    </Card>
  )
}

function SaveLocation() {
  const folder = useStoreState((state) => state.saveFolderPath.value)
  const setFolder = useStoreActions((actions) => actions.saveFolderPath.set)
  const movingTo = useStoreState((state) => state.libraryMove.to)
  const setMovingTo = useStoreActions((actions) => actions.libraryMove.setTo)
  const loadCollections = useStoreActions((actions) => actions.userCollections.loadUserCollections)
  const isStoreBuild = hostBridge.isStoreBuild

  const chooseFolder = async () => {
    try {
      const chosen = await letUserChangeSaveFolder(folder, setMovingTo)
      if (!chosen) return
      setFolder(chosen)
      toast.success('Save folder updated')
      // Either the library has moved, so its files have new addresses, or the new folder contains another library. In
      // both cases, the collections must be loaded again.
      void loadCollections({ force: true })
    } catch (error) {
      console.error('Failed to select folder:', error)
      toast.error(fixableReasonOr(error, 'Failed to select folder'))
    }
  }

  const openFolder = async () => {
    try {
      const shown = folder || (isStoreBuild ? null : await hostBridge.file.getDownloadsPath())
      if (!shown) {
        toast.error(isStoreBuild ? 'Choose a save folder first' : 'No save folder is available')
        return
      }
      const problem = await hostBridge.file.openFolder(shown)
      if (problem) throw new Error(problem)
    } catch (error) {
      console.error('Failed to open save folder:', error)
      toast.error('Failed to open save folder')
    }
  }

  const place = folder
    ? `Saving to: ${folder}`
    : isStoreBuild
      ? 'Choose a folder when you want Orvella to save local copies.'
      : 'Using your Downloads folder by default'
  const [status, explanation] = movingTo
    ? [
        `Moving your library to: ${movingTo}`,
        'This can take some minutes. New pictures are saved when it is done.',
      ]
    : [
        place,
        'Collections are where you revisit images later. This folder is just where the local file copies are stored.',
      ]
  return (
    <Row
      title="Save Location"
      description={
        <>
          {status}
          <br />
          {explanation}
        </>
      }
    >
      <Button small busy={movingTo !== null} onClick={chooseFolder}>
        {movingTo ? 'Moving...' : 'Select Folder'}
      </Button>
      <Button small onClick={openFolder}>
        Open Folder
      </Button>
    </Row>
  )
}

function ThumbnailCache({ initialSize }: { initialSize: number }) {
  const [size, setSize] = useState(initialSize)
  const [isClearing, setClearing] = useState(false)
  const clearCache = async () => {
    setClearing(true)
    try {
      if (!(await hostBridge.tvArt.clearThumbnailCache())) throw new Error('Some files are still there')
      setSize(await readCacheSizeOrZero())
      toast.success('Thumbnail cache cleared')
    } catch (error) {
      console.error('Failed to clear cache:', error)
      toast.error('Failed to clear cache')
    }
    setClearing(false)
  }
  return (
    <Row
      title="Thumbnail Cache"
      description={size > 0 ? `${formatCacheSize(size)} of cached thumbnails` : 'No cached thumbnails'}
    >
      <Button small busy={isClearing} disabled={size === 0} onClick={clearCache}>
        {isClearing ? 'Clearing...' : 'Clear Cache'}
      </Button>
    </Row>
  )
}
