import { type ComponentType, useEffect, useState } from 'react'

export type LazyPart<Props> = ComponentType<Props> & {
  /** Ahead of its first use; a failed load is tried again. */
  load(): Promise<void>
}

/**
 * A part of the interface whose code is fetched when it is first drawn. It shows as soon as it is there, where React's
 * own `lazy` leaves every placeholder for 0.3 s.
 */
export function lazyPart<Props extends object>(
  fetchPart: () => Promise<ComponentType<Props>>,
  Placeholder?: ComponentType<Props>,
): LazyPart<Props> {
  let Part: ComponentType<Props> | null = null
  let loading: Promise<void> | null = null

  function load(): Promise<void> {
    loading ??= fetchPart().then(
      (part) => {
        Part = part
      },
      (error: unknown) => {
        loading = null
        throw error
      },
    )
    return loading
  }

  function Shown(props: Props) {
    const [outcome, setOutcome] = useState<{ error?: unknown } | null>(null)
    useEffect(() => {
      if (!Part)
        load().then(
          () => setOutcome({}),
          (error: unknown) => setOutcome({ error }),
        )
    }, [])
    if (Part) return <Part {...props} />
    if (outcome) throw outcome.error
    return Placeholder ? <Placeholder {...props} /> : null
  }
  return Object.assign(Shown, { load })
}
