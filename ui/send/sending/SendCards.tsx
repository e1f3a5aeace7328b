import { ShowOnTvPrompt } from './ShowOnTvPrompt'
import { SingleSendProgressOverlay } from './SingleSendProgressOverlay'
import styles from './SendCards.module.css'

/** The window's corner where single sends tell how far they are. Everything else can be used meanwhile. */
export const SendCards = () => (
  <div className={styles.corner}>
    <SingleSendProgressOverlay />
    <ShowOnTvPrompt />
  </div>
)
