import { LayoutGrid } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { Button } from '../../parts/Button'
import { tooltip } from '../../parts/Tooltip'
import type { CollageEntryState } from '../../send/collage/openCollage'
import { useGo } from '../../window/place'

interface NewCollageButtonProps {
  images: readonly Artwork[]
  selected: readonly Artwork[]
  /** What the pictures are, in the tooltip. */
  contents?: string
  /** False where one selected picture is the first of a collage like any other. */
  makesPolyptychs?: boolean
  onOpen(): void
}

const isPhoto = ({ recipe }: Artwork) => !isCollageRecipe(recipe)

/** Lays a collection's pictures into one mat, beginning with the selected ones. */
export function NewCollageButton({
  images,
  selected,
  contents = "this collection's images",
  makesPolyptychs = true,
  onOpen,
}: NewCollageButtonProps) {
  const go = useGo()
  const isOne = makesPolyptychs && selected.length === 1
  const photos = images.filter(isPhoto)
  const text = isOne
    ? 'Spread the selected image across a multi-panel layout'
    : selected.length > 1
      ? 'Build a collage starting with the selected images'
      : `Build a collage from ${contents}`
  const open = () => {
    const placed = selected.filter(isPhoto)
    onOpen()
    go('/collage', {
      state: {
        images: photos,
        placed,
        spread: makesPolyptychs && placed.length === 1,
      } satisfies CollageEntryState,
    })
  }
  return (
    <span {...tooltip(text)}>
      <Button icon={<LayoutGrid />} disabled={!isOne && photos.length < 2} onClick={open}>
        {isOne ? 'New Polyptych' : 'New Collage'}
      </Button>
    </span>
  )
}
