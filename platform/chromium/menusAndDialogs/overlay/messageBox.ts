import type { MessageBoxOptions } from '../../../desktop'
import { createElement } from './element'
import { openModal } from './modal'

/**
 * Shows a message box. `onAnswer` gets the index of the chosen button, or `cancelId` after Escape. Returns a function
 * that closes the box.
 */
export function drawMessageBox(options: MessageBoxOptions, onAnswer: (button: number) => void): () => void {
  const { title, message, detail, buttons, defaultId = 0, cancelId = 0, type } = options
  const choices = buttons.map((label, index) => {
    const button = createElement('button', { className: index === defaultId ? 'primary' : '' }, label)
    button.addEventListener('click', () => settle(index))
    return button
  })
  const dialog = createElement(
    'dialog',
    {
      className: 'message',
      attributes: { role: 'alertdialog', 'aria-labelledby': 'message', 'aria-describedby': 'detail' },
    },
    createElement('img', { src: '/icon.svg', alt: '', className: type ?? 'none' }),
    createElement(
      'div',
      { className: 'text' },
      title && title !== message && title !== 'Orvella' && createElement('p', { className: 'title' }, title),
      createElement('h2', { id: 'message' }, message || title || ''),
      detail && createElement('p', { id: 'detail', className: 'detail' }, detail),
    ),
    createElement('div', { className: 'buttons' }, ...choices),
  )
  // The arrow keys move between the buttons, as in the system's own message boxes.
  dialog.addEventListener('keydown', ({ key }) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[key]
    if (step === undefined) return
    const focused = choices.findIndex((button) => button.matches(':focus'))
    choices.at((focused + step) % choices.length)?.focus()
  })
  const close = openModal(dialog, () => settle(cancelId))
  ;(choices[defaultId] ?? choices[0])?.focus()
  return close

  function settle(button: number) {
    close()
    onAnswer(button)
  }
}
