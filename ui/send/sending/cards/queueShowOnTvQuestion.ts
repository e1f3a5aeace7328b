import { isDialogOpen } from '../../../parts/isDialogOpen'
import { appStore } from '../../../appStore'
import { isBatchCardShown } from './sendCard'

type Question = Parameters<ReturnType<typeof appStore.getActions>['showOnTvPrompt']['show']>[0]

/** The questions that wait for their turn, the oldest first. */
const waiting: Question[] = []

/**
 * Asks whether a TV should show a picture that has just arrived there. Each picture gets its own question, one after
 * another. Questions wait while a dialog or the card of a batch is open. Returns whether the user sees the question
 * now.
 */
export function queueShowOnTvQuestion(question: Question): 'visible' | 'waiting' {
  waiting.push(question)
  if (waiting.length === 1) watchUntilAllAreAsked()
  return waiting.includes(question) ? 'waiting' : 'visible'
}

/** Whether a waiting question will show the picture with this address. */
export const isPreviewOfWaitingQuestion = (address: string | null): boolean =>
  waiting.some(({ previewUrl }) => previewUrl === address)

function watchUntilAllAreAsked(): void {
  const askNext = () => {
    const isFree = !appStore.getState().showOnTvPrompt.visible && !isBatchCardShown() && !isDialogOpen()
    const next = isFree && waiting.shift()
    if (waiting.length === 0) stop()
    if (next) appStore.getActions().showOnTvPrompt.show(next)
  }
  const unsubscribe = appStore.subscribe(askNext)
  // Notices when a dialog opens or closes, because dialogs are direct children of the body.
  const dialogs = new MutationObserver(askNext)
  dialogs.observe(document.body, { childList: true })
  const stop = () => {
    unsubscribe()
    dialogs.disconnect()
  }
  askNext()
}
