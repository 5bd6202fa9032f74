import { type RefObject, useRef } from 'react'

/** For an element that the component always draws: its effects and handlers find it there. */
export function useElement<Drawn extends Element>(): RefObject<Drawn> {
  return useRef<Drawn>(null!)
}
