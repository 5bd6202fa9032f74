type FileHolder = HTMLInputElement | readonly File[]

declare global {
  /** Read by the desktop's window, as `PAGE_FILES` says. */
  var quobrixFiles: Map<string, FileHolder> | undefined
}

/** While the task runs, the desktop host finds the files under the key, or puts some there. */
export async function shareWithHost<T>(holder: FileHolder, task: (key: string) => Promise<T>): Promise<T> {
  const key = crypto.randomUUID()
  globalThis.quobrixFiles ??= new Map()
  globalThis.quobrixFiles.set(key, holder)
  try {
    return await task(key)
  } finally {
    globalThis.quobrixFiles.delete(key)
  }
}
