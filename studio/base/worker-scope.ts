export interface WorkerScope {
  postMessage(message: unknown, transfer?: Transferable[]): void
  addEventListener(type: 'message', listener: (event: MessageEvent) => void): void
  close(): void
}

/** The global object of a dedicated worker, typed by what workers use of it. */
export const workerScope = globalThis as WorkerScope
