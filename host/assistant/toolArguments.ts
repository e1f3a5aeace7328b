import { isObject, parseJsonOrUndefined, type JsonObject } from '../../shared/jsonObject'
import type { AssistantTool } from './toolCatalogue'
import { ToolError } from './toolError'

/**
 * Returns the arguments of a tool call that aren't null. Throws if the assistant has sent a value of a wrong type, or
 * names a TV although the tool works with the chat's TV. Required arguments may be missing.
 */
export function readToolArguments(tool: AssistantTool, given: unknown): JsonObject {
  const args = withTextsConverted(tool, withoutNulls(isObject(given) ? given : {}))
  assertPlainValues(tool, args)
  assertNoOtherTv(tool, args)
  return args
}

/**
 * Throws if a call names a TV although the tool has no such argument. If the name was ignored, a picture could appear
 * on a wrong TV. Other unknown arguments are ignored, because some AI apps add one to tools without parameters.
 */
function assertNoOtherTv({ name, inputSchema }: AssistantTool, args: JsonObject): void {
  if (!('tv_name' in args) || 'tv_name' in inputSchema.properties) return
  throw new ToolError(
    `${name} has no tv_name. Call connect_tv with this tv_name first, and then ${name} without it.`,
  )
}

/**
 * Leaves out the arguments that are null. Some AI apps can't leave out optional arguments, and send null instead. A
 * collection couldn't be renamed then, for example, because null isn't a valid color.
 */
const withoutNulls = (args: JsonObject): JsonObject =>
  Object.fromEntries(Object.entries(args).filter(([, value]) => value !== null))

/**
 * Converts booleans and lists that were sent as text, because some assistants send all arguments as text. Without the
 * conversion, the confirmation "true" wouldn't count, and the person would be asked again and again.
 */
const withTextsConverted = (tool: AssistantTool, args: JsonObject): JsonObject =>
  Object.fromEntries(
    Object.entries(args).map(([name, value]) => [
      name,
      typeof value === 'string' ? convertText(value, typeOfArgument(tool, name)) : value,
    ]),
  )

const typeOfArgument = ({ inputSchema }: AssistantTool, name: string): string | undefined =>
  (inputSchema.properties[name] as { type?: string } | undefined)?.type

function convertText(text: string, type: string | undefined): unknown {
  if (type === 'boolean' && /^(true|false)$/i.test(text)) return text.toLowerCase() === 'true'
  const list = type === 'array' ? parseJsonOrUndefined(text) : undefined
  return Array.isArray(list) ? list : text
}

/**
 * Throws if an assistant has sent an object where a tool needs a plain value, which happens sometimes. A number may be
 * sent as text.
 */
function assertPlainValues(tool: AssistantTool, args: JsonObject): void {
  for (const [name, value] of Object.entries(args)) {
    const type = typeOfArgument(tool, name)
    const values: unknown[] = type === 'array' && Array.isArray(value) ? value : [value]
    if (type && values.some((one) => typeof one === 'object' && one !== null)) {
      throw new ToolError(`${name} must be ${type === 'array' ? 'a list of texts' : `of the type ${type}`}.`)
    }
  }
}
