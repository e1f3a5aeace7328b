import { BatchProgressOverlay } from './BatchProgressOverlay'
import { ShowOnTvPrompt } from './ShowOnTvPrompt'
import { SingleSendProgressOverlay } from './SingleSendProgressOverlay'
import styles from './SendCards.module.css'

/** The id of the corner, so that other parts of the window can put their cards there too. */
export const sendCardsId = 'send-cards'

/** The corner of the window with the progress of sends. The rest of the window can still be used. */
export const SendCards = () => (
  <div id={sendCardsId} className={styles.corner}>
    <BatchProgressOverlay />
    <SingleSendProgressOverlay />
    <ShowOnTvPrompt />
  </div>
)
