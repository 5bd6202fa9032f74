import { useEffect, useReducer } from 'react'

const NEW_ROWS_A_FRAME = 400

/** How many rows of a list to draw: thousands at once would hold the page. */
export function useDrawnCount(total: number): number {
  const [count, drawMore] = useReducer((known: number) => known + NEW_ROWS_A_FRAME, NEW_ROWS_A_FRAME)
  useEffect(() => {
    if (count >= total) return
    const request = requestAnimationFrame(drawMore)
    return () => cancelAnimationFrame(request)
  }, [count, total])
  return Math.min(count, total)
}
