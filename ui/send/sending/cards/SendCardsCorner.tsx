import { BatchProgressOverlay } from './BatchProgressOverlay'
import { ShowOnTvPrompt } from './ShowOnTvPrompt'
import { SingleSendProgressOverlay } from './SingleSendProgressOverlay'
import styles from './SendCards.module.css'

/** The id of the element with the progress cards, so that other components can add their cards to it. */
export const sendCardsId = 'send-cards'

/** The corner of the window with the progress of sends. The rest of the window can still be used. */
export const SendCardsCorner = () => (
  <div id={sendCardsId} className={styles.corner}>
    <BatchProgressOverlay />
    <SingleSendProgressOverlay />
    <ShowOnTvPrompt />
  </div>
)
