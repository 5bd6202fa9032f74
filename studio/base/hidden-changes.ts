/** What a store lends to changes that nobody is to see yet. */
export interface StoreCell {
  get(): object
  put(state: object): void
  tell(previous: object): void
}

let atWork: HiddenChanges | null = null

/** Changes of stores that are made bit by bit. Until they are shown, all others find the stores as they were. */
export class HiddenChanges {
  private readonly patches = new Map<StoreCell, object>()
  private readonly outside = new Map<StoreCell, object>()

  /** The stores hold the changes while this runs; their listeners hear nothing. */
  within<Result>(run: () => Result): Result {
    this.put()
    atWork = this
    try {
      return run()
    } finally {
      atWork = null
      for (const [cell, state] of this.outside) cell.put(state)
      this.outside.clear()
    }
  }

  /** Listeners hear of each store once, when all have changed. */
  show(): void {
    this.put()
    for (const [cell, previous] of this.outside) cell.tell(previous)
  }

  note(cell: StoreCell, previous: object, patch: object): void {
    if (!this.outside.has(cell)) this.outside.set(cell, previous)
    this.patches.set(cell, { ...this.patches.get(cell), ...patch })
  }

  private put(): void {
    for (const [cell, patch] of this.patches) {
      const state = cell.get()
      this.outside.set(cell, state)
      cell.put({ ...state, ...patch })
    }
  }
}

/** False while changes are made for all to see. */
export function hideChange(cell: StoreCell, previous: object, patch: object): boolean {
  atWork?.note(cell, previous, patch)
  return atWork !== null
}
