import type { Wall } from '../../../shared/bridge/settings'

/** The texts of the dialog that saves what a wall shows now. */
export const textsOfSaveDialog = ({ name }: Wall) => ({
  title: "Save what's on the wall",
  message: `Keeps what each TV on ${name} is showing right now, to put back in one click.`,
})
