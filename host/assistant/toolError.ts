/** Its text is written for the assistant, who gets it as it stands. */
export class ToolError extends Error {
  override readonly name = 'ToolError'
}
