/** What one outline may still cost. */
export interface OutlineBudget {
  /** That its operators and copies make. */
  points: number
  /** Of all areas that are filled, joined or grown, as `fillingCost` tells it. */
  filling: number
  /** Something was left out. */
  isSpent: boolean
}

const MOST_POINTS = 50_000
/** Some 40 ms. */
const MOST_FILLING = 100_000

export function newOutlineBudget(): OutlineBudget {
  return { points: MOST_POINTS, filling: MOST_FILLING, isSpent: false }
}

/** Takes that much from the budget, if it has it. */
export function spend(budget: OutlineBudget, what: 'points' | 'filling', cost: number): boolean {
  const isEnough = cost <= budget[what]
  if (isEnough) budget[what] -= cost
  else budget.isSpent = true
  return isEnough
}
