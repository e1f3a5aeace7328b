import { useId, useMemo, type ReactNode } from 'react'
import { joinClassNames } from './joinClassNames'
import { RowTextsContext } from './hooks/useLabelAttributes'
import styles from './Row.module.css'

interface RowProps {
  title: ReactNode
  description?: ReactNode
  /** An icon or a small picture before the texts. */
  icon?: ReactNode
  className?: string
  /**
   * Controls at the end of the row. A switch, select, slider or text field needs no label of its own: screen readers
   * read out the row's texts.
   */
  children?: ReactNode
}

/** A title with controls beside it, for example one setting. */
export function Row({ title, description, icon, className, children }: RowProps) {
  const id = useId()
  const hasDescription = Boolean(description)
  const texts = useMemo(
    () => ({ label: `${id}title`, description: hasDescription ? `${id}description` : undefined }),
    [id, hasDescription],
  )
  return (
    <div className={joinClassNames(styles.row, className)}>
      {icon && <span className={styles.icon}>{icon}</span>}
      <div className={styles.texts}>
        <div id={texts.label}>{title}</div>
        {hasDescription && (
          <div id={texts.description} className={styles.description}>
            {description}
          </div>
        )}
      </div>
      <RowTextsContext value={texts}>
        <div className={styles.controls}>{children}</div>
      </RowTextsContext>
    </div>
  )
}
