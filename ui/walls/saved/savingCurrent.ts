import type { Wall } from '../../../shared/bridge/settings'

/** What the dialog says that keeps what a wall shows now. */
export const savingCurrent = ({ name }: Wall) => ({
  title: "Save what's on the wall",
  message: `Keeps what each TV on ${name} is showing right now, to put back in one click.`,
})
