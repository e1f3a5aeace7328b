import { useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import { useGridZoomProps } from '../../browse/grid/useGridZoomProps'
import { Dialog } from '../../parts/Dialog'
import { GridZoom } from '../../parts/grid/GridZoom'
import { Tabs } from '../../parts/Tabs'
import { SceneCollectionsTab } from './SceneCollectionsTab'
import type { ComposerTv, SceneSlot } from './sceneForm'
import { SceneMacTab } from './SceneMacTab'
import { SceneTvArtTab } from './SceneTvArtTab'
import { systemWords } from '../../../shared/systemWords'
import styles from './SceneArtPicker.module.css'

type PickerTab = 'tv' | 'collections' | 'mac'

const SCENE_PICKER_TABS: { value: PickerTab; label: string }[] = [
  { value: 'tv', label: 'On this TV' },
  { value: 'collections', label: 'Collections' },
  { value: 'mac', label: `From your ${systemWords.computer}` },
]

interface SceneArtPickerProps {
  /** The TV for which art is chosen. Null while the dialog is closed. */
  tv: ComposerTv | null
  connected: boolean
  onChoosePiece(slot: SceneSlot): void
  /** Called with a picture from a collection or from this computer. */
  onChooseArt(image: Artwork): void
  onClose(): void
}

/** The dialog in which the user chooses the art for one TV of a scene. */
export const SceneArtPicker = ({ tv, onClose, ...rest }: SceneArtPickerProps) => (
  <Dialog isOpen={tv !== null} size="large" title={`Art for ${tv?.name}`} onClose={onClose}>
    {tv && <Picker key={tv.tvKey} tv={tv} {...rest} />}
  </Dialog>
)

type PickerProps = Omit<SceneArtPickerProps, 'tv' | 'onClose'> & { tv: ComposerTv }

function Picker({ tv, connected, onChoosePiece, onChooseArt }: PickerProps) {
  const [tab, setTab] = useState<PickerTab>(connected ? 'tv' : 'collections')
  const zoom = useGridZoomProps()
  return (
    <div className={styles.picker}>
      <div className={styles.head}>
        <Tabs label="Where the art is" value={tab} options={SCENE_PICKER_TABS} onChange={setTab} />
        {tab !== 'mac' && <GridZoom {...zoom} />}
      </div>
      <div className={styles.body}>
        {tab === 'tv' && <SceneTvArtTab tv={tv} connected={connected} onChoose={onChoosePiece} />}
        {tab === 'collections' && <SceneCollectionsTab onChoose={onChooseArt} />}
        {tab === 'mac' && <SceneMacTab onChoose={onChooseArt} />}
      </div>
    </div>
  )
}
