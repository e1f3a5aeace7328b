import { serverErrorText } from '../../window/requestFailure'
import { publishErrorMessage } from './publishingRules'

/**
 * Thrown if the server has refused to publish a collection because of its name. The message is shown below the name
 * field.
 */
export class NameRefused extends Error {}

/**
 * Returns `NameRefused` if the server has refused a publication because of the name, otherwise a message for the user.
 */
export function publicationFailure(error: unknown): NameRefused | string {
  const code = serverErrorText(error, 'code')
  const isAboutName =
    code === 'name_not_publishable' ||
    (code === 'text_flagged' && serverErrorText(error, 'field') !== 'description')
  const reason = publishErrorMessage(code)
  return isAboutName ? new NameRefused(serverErrorText(error) || reason) : reason
}
