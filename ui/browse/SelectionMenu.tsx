import { Download, FolderPlus, LayoutGrid, Trash2, Tv } from 'lucide-react'
import type { Artwork } from '../../shared/artwork'
import { useStoreState } from '../appStore'
import { HeaderActionMenu } from '../parts/HeaderActionMenu'

type ForMany = (images: Artwork[]) => void

interface SelectionMenuProps {
  selected: Artwork[]
  actions: Record<
    'onBatchSendToTV' | 'onBatchCreateCollage' | 'onBatchDownload' | 'onBatchAddToCollection',
    ForMany
  >
  /** Whether a single picture can be made into a polyptych (one picture across several panels). */
  makesPolyptychs: boolean
  /**
   * The user's own collection that has the pictures, if the screen shows one. If `isLocal` is true, its pictures are
   * files on this computer, so there is nothing to download.
   */
  ownCollection?: { isLocal: boolean; remove: ForMany }
}

/** The menu in a screen's header with the actions for the selected pictures. */
export function SelectionMenu({ selected, actions, makesPolyptychs, ownCollection }: SelectionMenuProps) {
  const isBatchRunning = useStoreState((state) => state.imageProgress.mode === 'batch')
  const isOne = selected.length === 1
  return (
    <HeaderActionMenu
      triggerMode="selection"
      count={selected.length}
      items={[
        {
          key: 'send-to',
          label: 'Send to…',
          icon: <Tv />,
          onClick: () => actions.onBatchSendToTV(selected),
        },
        {
          key: 'collage',
          label: isOne && makesPolyptychs ? 'Create Polyptych' : 'Create Collage',
          icon: <LayoutGrid />,
          disabled: isOne && !makesPolyptychs,
          onClick: () => actions.onBatchCreateCollage(selected),
        },
        {
          key: 'download',
          label: 'Download',
          icon: <Download />,
          disabled: isBatchRunning,
          hidden: ownCollection?.isLocal,
          onClick: () => actions.onBatchDownload(selected),
        },
        {
          key: 'add-to-collection',
          label: 'Add to Collection',
          icon: <FolderPlus />,
          hidden: ownCollection !== undefined,
          onClick: () => actions.onBatchAddToCollection(selected),
        },
        {
          key: 'remove',
          label: 'Remove',
          icon: <Trash2 />,
          danger: true,
          hidden: !ownCollection,
          onClick: () => ownCollection?.remove(selected),
        },
      ]}
    />
  )
}
