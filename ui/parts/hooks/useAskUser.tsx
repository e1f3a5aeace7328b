import { Fragment, useCallback, useState, type ReactNode } from 'react'

interface QuestionProps<Answer> {
  /** False once the question is answered, so that its dialog can fade out. */
  isOpen: boolean
  /** Answers the question and closes it. Null means that the user has closed it without an answer. */
  answer(given: Answer | null): void
}

interface Open {
  key: number
  isOpen: boolean
  render(isOpen: boolean): ReactNode
}

let lastKey = 0

/**
 * Lets a function ask the user something and wait for the answer:
 *
 *     const collection = await ask((props) => <CollectionDialog {...props} />)
 *
 * The component must render `question`. A new question replaces the one that is open. The function that has asked the
 * old question then waits forever, so the code after its `await` never runs.
 */
export function useAskUser() {
  const [open, setOpen] = useState<Open | null>(null)
  const ask = useCallback(
    <Answer,>(render: (props: QuestionProps<Answer>) => ReactNode) =>
      new Promise<Answer | null>((resolve) => {
        const key = ++lastKey
        const answer = (given: Answer | null) => {
          setOpen((now) => (now?.key === key ? { ...now, isOpen: false } : now))
          resolve(given)
        }
        setOpen({ key, isOpen: true, render: (isOpen) => render({ isOpen, answer }) })
      }),
    [],
  )
  return { ask, question: open && <Fragment key={open.key}>{open.render(open.isOpen)}</Fragment> }
}
