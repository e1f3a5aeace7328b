import type { CSSProperties, ReactNode, Ref } from 'react'
import type { Orientation } from '../../../shared/bridge/pictures'
import { tvAspectRatio } from '../framing/framingGeometry'
import styles from './TvShapedStage.module.css'

interface TvShapedStageProps {
  /** The element around the picture, to which screens can move the focus. */
  ref?: Ref<HTMLDivElement>
  orientation: Orientation
  /**
   * Text and buttons below the picture. If the window is wide enough for them, their area always has the same height,
   * so that the picture doesn't move.
   */
  foot?: ReactNode
  children: ReactNode
}

/**
 * A picture in the TV's shape, as large as the window allows. The user's photo, the progress view and the finished
 * painting all use this component, so they appear in the same place.
 */
export const TvShapedStage = ({ ref, orientation, foot, children }: TvShapedStageProps) => (
  <div className={styles.stage}>
    <div className={styles.room}>
      <div
        ref={ref}
        tabIndex={-1}
        className={styles.frame}
        style={{ '--shape': tvAspectRatio(orientation) } as CSSProperties}
      >
        {children}
      </div>
    </div>
    <div className={styles.foot}>{foot}</div>
  </div>
)
