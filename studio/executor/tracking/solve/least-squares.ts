interface Search {
  iterations: number
  /** Dampings tried for one step. */
  attempts: number
  leastDamping: number
  /** Share of the cost that a step has to save for another one to be worth it. */
  tolerance?: number
}

interface Problem<State> {
  cost(state: State): number
  /** Answers the state that a damping leads to, or null where the equations settle nothing. */
  linearise(state: State): (damping: number) => State | null
}

const FIRST_DAMPING = 1e-3
const DAMPING_STEP = 10

/** The state of least cost on the way down from a start, after Levenberg and Marquardt. */
export function minimise<State>(
  start: State,
  { cost, linearise }: Problem<State>,
  { iterations, attempts, leastDamping, tolerance = 0 }: Search,
): { state: State; cost: number } {
  let best = { state: start, cost: cost(start) }
  let damping = FIRST_DAMPING
  for (let iteration = 0; iteration < iterations; iteration++) {
    const solve = linearise(best.state)
    let next: typeof best | undefined
    for (let attempt = 0; attempt < attempts && !next; attempt++) {
      const state = solve(damping)
      const reached = state ? cost(state) : Number.POSITIVE_INFINITY
      if (state && reached < best.cost) next = { state, cost: reached }
      damping = Math.max(leastDamping, next ? damping / DAMPING_STEP : damping * DAMPING_STEP)
    }
    if (!next) break
    const isSettled = best.cost - next.cost <= tolerance * best.cost
    best = next
    if (isSettled) break
  }
  return best
}
