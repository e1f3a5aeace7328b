import type { CSSProperties, ReactNode, Ref } from 'react'
import type { Orientation } from '../../../shared/bridge/pictures'
import { shapeOf } from '../framing/framingGeometry'
import styles from './Stage.module.css'

interface StageProps {
  /** The picture's place, which can take the focus. */
  ref?: Ref<HTMLDivElement>
  orientation: Orientation
  /** What there is to say and to do; it has the same height for every picture. */
  foot?: ReactNode
  children: ReactNode
}

/**
 * A picture as large as the window allows, in the TV's shape. Photo, wait and painting stand in the same place, so that
 * one becomes the other.
 */
export const Stage = ({ ref, orientation, foot, children }: StageProps) => (
  <div className={styles.stage}>
    <div className={styles.room}>
      <div
        ref={ref}
        tabIndex={-1}
        className={styles.frame}
        style={{ '--shape': shapeOf(orientation) } as CSSProperties}
      >
        {children}
      </div>
    </div>
    <div className={styles.foot}>{foot}</div>
  </div>
)
