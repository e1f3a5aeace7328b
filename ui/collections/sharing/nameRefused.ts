import { serverText } from '../../window/requestFailure'
import { publishErrorMessage } from '../publishing'

/** The server asks for another name. Its reason stands at the name's field. */
export class NameRefused extends Error {}

/** What a refused publication means: another name, or a sentence to be shown. */
export function publicationFailure(error: unknown): NameRefused | string {
  const code = serverText(error, 'code')
  const isAboutName =
    code === 'name_not_publishable' ||
    (code === 'text_flagged' && serverText(error, 'field') !== 'description')
  const reason = publishErrorMessage(code)
  return isAboutName ? new NameRefused(serverText(error) || reason) : reason
}
