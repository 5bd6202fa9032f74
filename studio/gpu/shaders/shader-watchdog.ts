import type { ShaderVerdict, ShaderWatch } from './records'

/** Completions that come this close together were reported at once and share their time. */
const BATCH_WINDOW_MS = 0.05

interface WorkInFlight {
  hash: string
  /** When all work ahead of it was done. */
  startedAt?: number
}

interface CompletionBatch {
  doneAt: number
  count: number
  firstSubmittedAt: number
  previousDoneAt: number
}

/** Times the work of custom shaders on one device by when the queue reports it done. */
export class ShaderWatchdog implements ShaderWatch {
  /** The hashes held responsible for the loss of the device; null while it lives. */
  lostWith: string[] | null = null
  /** Told of the loss one by one: racing a promise that stays open would keep all that ever waited. */
  private readonly waiting = new Set<(outcome: 'done' | 'lost') => void>()
  /** Settles when all work observed or marked so far is done. */
  private tail: Promise<unknown> = Promise.resolve()
  /** In order of submission. */
  private readonly inFlight = new Map<number, WorkInFlight>()
  private nextTicket = 0
  private pendingBarriers = 0
  private batch: CompletionBatch | null = null
  private readonly backstops = new Map<number, { deadline: number; fire(): void }>()
  private armedFor = Number.POSITIVE_INFINITY

  constructor(
    private readonly device: GPUDevice,
    /** How long one submission may take. */
    readonly budgetMs: number,
    onLost: (hashes: string[], isLate: boolean) => void,
  ) {
    device.lost.then(() => {
      const [oldest] = this.inFlight.values()
      this.lostWith = oldest ? [oldest.hash] : []
      const ranFor = performance.now() - (oldest?.startedAt ?? Number.POSITIVE_INFINITY)
      onLost(this.lostWith, ranFor > this.budgetMs)
      for (const settle of this.waiting) settle('lost')
    })
  }

  /** Marks work that was submitted beside the watchdog, so that it isn't charged to what follows. */
  barrier(): void {
    this.pendingBarriers++
    const settled = this.workDone().then(() => {
      this.pendingBarriers--
    })
    this.tail = Promise.all([this.tail, settled])
  }

  async idle(): Promise<void> {
    await Promise.all([this.tail, this.workDone()])
  }

  /** Call it right after the shader's work was submitted. */
  observe(hash: string): Promise<ShaderVerdict> {
    const ticket = this.nextTicket++
    const patienceMs = 4 * this.budgetMs * (this.inFlight.size + this.pendingBarriers + 1)
    const submittedAt = performance.now()
    const work: WorkInFlight = { hash }
    this.inFlight.set(ticket, work)

    let batch: CompletionBatch | undefined
    let doneAt = 0
    const settled = this.workDone().then((outcome) => {
      if (outcome === 'done') {
        doneAt = performance.now()
        batch = this.joinBatch(submittedAt, doneAt)
      }
      this.backstops.delete(ticket)
      this.inFlight.delete(ticket)
      return outcome
    })
    const measured = this.tail.then(async (): Promise<ShaderVerdict> => {
      const startedAt = performance.now()
      work.startedAt = startedAt
      const chargedFrom = batch ? Number.NEGATIVE_INFINITY : startedAt
      const outcome = await withinTime(settled, this.budgetMs)
      if (outcome === 'lost') return { verdict: 'lost', ms: performance.now() - startedAt }
      const ms = batch ? await batchShare(batch, doneAt, chargedFrom) : performance.now() - startedAt
      return outcome === 'late' || ms > this.budgetMs
        ? { verdict: 'slow', ms: Math.max(ms, this.budgetMs) }
        : { verdict: 'ok', ms }
    })
    const hung = new Promise<ShaderVerdict>((resolve) => {
      const deadline = submittedAt + patienceMs
      this.backstops.set(ticket, { deadline, fire: () => resolve({ verdict: 'slow', ms: patienceMs }) })
      this.arm(deadline)
    })
    this.tail = Promise.all([this.tail, settled])
    return Promise.race([measured, hung])
  }

  private workDone(): Promise<'done' | 'lost'> {
    if (this.lostWith) return Promise.resolve('lost')
    return new Promise((resolve) => {
      const settle = (outcome: 'done' | 'lost') => {
        this.waiting.delete(settle)
        resolve(outcome)
      }
      this.waiting.add(settle)
      // It rejects only when the device goes, which is told above.
      this.device.queue.onSubmittedWorkDone().then(
        () => settle('done'),
        () => {},
      )
    })
  }

  private joinBatch(submittedAt: number, doneAt: number): CompletionBatch {
    const { batch } = this
    if (batch && doneAt - batch.doneAt <= BATCH_WINDOW_MS) {
      batch.count++
      batch.firstSubmittedAt = Math.min(batch.firstSubmittedAt, submittedAt)
      return batch
    }
    const previousDoneAt = batch?.doneAt ?? Number.NEGATIVE_INFINITY
    this.batch = { doneAt, count: 1, firstSubmittedAt: submittedAt, previousDoneAt }
    return this.batch
  }

  /** One timer serves all backstops. */
  private arm(deadline: number): void {
    if (this.armedFor <= deadline) return
    this.armedFor = deadline
    setTimeout(
      () => {
        if (this.armedFor !== deadline) return
        this.armedFor = Number.POSITIVE_INFINITY
        for (const [ticket, backstop] of this.backstops) {
          if (backstop.deadline > deadline) continue
          this.backstops.delete(ticket)
          backstop.fire()
        }
        const next = Math.min(...[...this.backstops.values()].map((backstop) => backstop.deadline))
        if (next < Number.POSITIVE_INFINITY) this.arm(next)
      },
      Math.max(0, deadline - performance.now()),
    )
  }
}

async function withinTime(settled: Promise<'done' | 'lost'>, ms: number): Promise<'done' | 'lost' | 'late'> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<'late'>((resolve) => {
    timer = setTimeout(() => resolve('late'), ms)
  })
  try {
    return await Promise.race([settled, late])
  } finally {
    clearTimeout(timer)
  }
}

async function batchShare(batch: CompletionBatch, doneAt: number, startedAt: number): Promise<number> {
  // The others of the batch are still to be counted.
  await new Promise((resolve) => setTimeout(resolve, 0))
  const { firstSubmittedAt, previousDoneAt, count } = batch
  return (doneAt - Math.max(startedAt, firstSubmittedAt, previousDoneAt)) / count
}
