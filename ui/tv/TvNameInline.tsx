import { useEffect, useRef, useState } from 'react'
import { tooltip } from '../parts/Tooltip'
import type { WindowTv } from '../window/savedTvs'
import { useStoreActions } from '../window/store/appStore'
import styles from './TvNameInline.module.css'

interface TvNameInlineProps {
  tv: WindowTv | undefined
  displayName: string
  /** Each new number opens the name for editing. */
  startEditing?: number
}

/** A TV's name as a title, which a click turns into a field. */
export function TvNameInline({ tv, displayName, startEditing = 0 }: TvNameInlineProps) {
  const save = useStoreActions((actions) => actions.tvManagement.saveSelectedTV)
  const [text, setText] = useState<string | null>(null)
  /** Enter takes the field away, which then loses the focus: only the first of the two counts. */
  const isArmed = useRef(false)

  const edit = () => {
    if (!tv) return
    isArmed.current = true
    setText(displayName)
  }
  const latestEdit = useRef(edit)
  useEffect(() => {
    latestEdit.current = edit
  })
  useEffect(() => {
    if (startEditing) latestEdit.current()
  }, [startEditing])

  const finish = (isWanted: boolean) => {
    if (!isArmed.current) return
    isArmed.current = false
    const name = text?.trim()
    if (isWanted && tv && name && name !== displayName) void save({ ...tv, customName: name })
    setText(null)
  }

  if (text === null) {
    return (
      <button
        type="button"
        className={styles.name}
        disabled={!tv}
        onClick={edit}
        {...tooltip(tv ? 'Rename TV' : displayName)}
      >
        {displayName}
      </button>
    )
  }
  return (
    <input
      aria-label="TV name"
      className={styles.field}
      autoFocus
      value={text}
      onFocus={(event) => event.target.select()}
      onChange={(event) => setText(event.target.value)}
      onBlur={() => finish(true)}
      onKeyDown={(event) => {
        // These keys then belong to a Japanese or Chinese word that isn't finished.
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') finish(true)
        if (event.key === 'Escape') finish(false)
      }}
    />
  )
}
