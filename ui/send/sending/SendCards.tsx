import { BatchProgressOverlay } from './BatchProgressOverlay'
import { ShowOnTvPrompt } from './ShowOnTvPrompt'
import { SingleSendProgressOverlay } from './SingleSendProgressOverlay'
import styles from './SendCards.module.css'

/** Where others put their cards as well. */
export const sendCardsId = 'send-cards'

/** The window's corner where sends tell how far they are. Everything else can be used meanwhile. */
export const SendCards = () => (
  <div id={sendCardsId} className={styles.corner}>
    <BatchProgressOverlay />
    <SingleSendProgressOverlay />
    <ShowOnTvPrompt />
  </div>
)
