/** One JSON line to the app's socket or to the render service. */
export type CommandRequestLine =
  | { v: 1; token: string; cwd: string; argv: string[]; umask?: number; mayLeave?: boolean }
  | { v: 1; token: string; mcp: true }

/** Where the command line finds the running app. */
export interface AttachRecord {
  socket: string
  token: string
}
