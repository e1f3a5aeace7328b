import { LayoutGrid } from 'lucide-react'
import type { Artwork } from '../../shared/artwork'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { Button } from '../parts/Button'
import { tooltipAttributes } from '../parts/TooltipLayer'
import type { CollageEntryState } from '../send/collage/state/initialCollageEditorState'
import { useGo } from '../window/history/navigation'

interface NewCollageButtonProps {
  images: readonly Artwork[]
  selected: readonly Artwork[]
  /** How the tooltip names the pictures, for example "this collection's images". */
  contentsInTooltip?: string
  /**
   * Whether a single selected picture becomes a polyptych (one picture across several panels). Otherwise, it starts an
   * ordinary collage.
   */
  makesPolyptychs?: boolean
  /** Called after a click, just before the button opens the collage editor. */
  onBeforeOpen(): void
}

const isPhoto = ({ recipe }: Artwork) => !isCollageRecipe(recipe)

/**
 * A button that opens the collage editor with the given pictures, except collages. The selected ones are already placed
 * in the layout.
 */
export function NewCollageButton({
  images,
  selected,
  contentsInTooltip = "this collection's images",
  makesPolyptychs = true,
  onBeforeOpen,
}: NewCollageButtonProps) {
  const go = useGo()
  const isOne = makesPolyptychs && selected.length === 1
  const photos = images.filter(isPhoto)
  const text = isOne
    ? 'Spread the selected image across a multi-panel layout'
    : selected.length > 1
      ? 'Build a collage starting with the selected images'
      : `Build a collage from ${contentsInTooltip}`
  const open = () => {
    const placed = selected.filter(isPhoto)
    onBeforeOpen()
    go('/collage', {
      state: {
        images: photos,
        placed,
        spread: makesPolyptychs && placed.length === 1,
      } satisfies CollageEntryState,
    })
  }
  return (
    <span {...tooltipAttributes(text)}>
      <Button icon={<LayoutGrid />} disabled={!isOne && photos.length < 2} onClick={open}>
        {isOne ? 'New Polyptych' : 'New Collage'}
      </Button>
    </span>
  )
}
