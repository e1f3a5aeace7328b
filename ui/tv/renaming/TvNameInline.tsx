import { RenameField } from '../../parts/RenameField'
import { tooltipAttributes, nameTooltipAttributes } from '../../parts/TooltipLayer'
import { useRenamingState } from '../../parts/hooks/useRenamingState'
import type { WindowTv } from '../../window/savedTvs'
import { useStoreActions } from '../../appStore'
import title from '../../parts/Title.module.css'

interface TvNameInlineProps {
  tv: WindowTv | undefined
  displayName: string
  /** The time of the last click on "Rename" in the sidebar's menu. Each new time opens the text field. */
  startEditing?: number
}

/** A TV's name as a heading. A click turns it into a text field. */
export function TvNameInline({ tv, displayName, startEditing }: TvNameInlineProps) {
  const save = useStoreActions((actions) => actions.tvManagement.saveSelectedTV)
  const [isEditing, setEditing] = useRenamingState(startEditing)

  if (!tv || !isEditing) {
    return (
      <button
        type="button"
        className={title.name}
        disabled={!tv}
        onClick={() => setEditing(true)}
        {...(tv ? nameTooltipAttributes(displayName, 'Rename TV') : tooltipAttributes(displayName))}
      >
        {displayName}
      </button>
    )
  }
  return (
    <RenameField
      name={displayName}
      label="TV name"
      className={title.field}
      onDone={(name) => {
        if (name) void save({ ...tv, customName: name })
        setEditing(false)
      }}
    />
  )
}
