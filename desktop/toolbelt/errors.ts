/** Of outside tools, with a message for people. */
export class ToolbeltError extends Error {
  override name = 'ToolbeltError'
}

/** On grounds of rights, access or safety: trying again won't help. */
export class FetchRefusal extends ToolbeltError {
  override name = 'FetchRefusal'
}
