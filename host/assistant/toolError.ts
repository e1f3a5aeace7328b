/** An error whose message is meant for the assistant and reaches it unchanged. */
export class ToolError extends Error {
  override readonly name = 'ToolError'
}
