import { useState } from 'react'
import { ImagePlus } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import { localFileUrl } from '../../../shared/pictureUrls/localFileUrl'
import { hostBridge } from '../../bridge'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { invalidateCachedPhoto } from '../../parts/loadableAddress'
import { fileNameOf } from '../../send/importing/stagedFiles'
import { systemWords } from '../../../shared/systemWords'

/**
 * Lets the user choose a photo on this computer, which can also run Windows or Linux. The file itself stays unchanged.
 */
export function SceneMacTab({ onChoose }: { onChoose(image: Artwork): void }) {
  const [isChoosing, setChoosing] = useState(false)
  const choose = async () => {
    setChoosing(true)
    const path = await hostBridge.file.selectImage().catch(() => null)
    setChoosing(false)
    if (!path) return
    invalidateCachedPhoto(path)
    onChoose(sceneArtworkFromFile(path))
  }
  return (
    <EmptyState
      icon={<ImagePlus />}
      title="Your own photo"
      action={
        <Button variant="primary" disabled={isChoosing} onClick={() => void choose()}>
          Choose a Photo
        </Button>
      }
    >
      A photo from this {systemWords.computer}, framed in Adjust Art. It&apos;s sent to the TV the first time
      you show the scene, so keep the file where it is.
    </EmptyState>
  )
}

export const sceneArtworkFromFile = (localPath: string): Artwork => ({
  id: `scene-file:${localPath}`,
  original: null,
  localPath,
  title: fileNameOf(localPath).replace(/(.)\.[^.]*$/, '$1'),
  urls: { regular: localFileUrl(localPath) },
})
