import { answerRequests, type WorkerTask } from '@/storage/workers/answer-requests'

/** For tests: workers that would run this file are never started; the page serves the other end of their messages. */
export function standInForWorker(file: string, serve: (port: MessagePort) => void): void {
  globalThis.Worker = new Proxy(Worker, {
    construct(Started, [address, options]: ConstructorParameters<typeof Worker>) {
      if (!String(address).includes(`/${file}`)) return new Started(address, options)
      const { port1, port2 } = new MessageChannel()
      serve(port2)
      port2.start()
      return Object.assign(port1, { terminate: () => port1.close() })
    },
  })
}

/** For tests: the page answers what is asked of a `RequestWorker` with this file. */
export function answerForWorker<Request, Answer>(
  file: string,
  work: (request: Request, task: WorkerTask<Answer>) => Promise<void>,
): void {
  standInForWorker(file, (port) => answerRequests(file, work, port))
}
