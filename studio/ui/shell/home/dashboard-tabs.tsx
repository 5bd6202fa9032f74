/*
 * A strip of tabs whose value the caller holds. Arrow keys, Home and End choose a tab and focus it
 * in one step, and only the chosen tab can be reached with Tab.
 */
import type { KeyboardEvent } from 'react'
import './dashboard-tabs.css'

interface DashboardTabsProps<Value extends string> {
  /** The accessible name of the strip. */
  label: string
  value: Value
  options: readonly { value: Value; label: string; count?: number }[]
  onChange(value: Value): void
}

/** A choice that takes effect as soon as the arrow keys reach it. */
export function DashboardTabs<Value extends string>(props: DashboardTabsProps<Value>) {
  const { label, value, options, onChange } = props
  const moveChoice = (event: KeyboardEvent<HTMLElement>) => {
    const current = options.findIndex((option) => option.value === value)
    // The wrap below takes care of both ends. With three options, End gives (-1 + 3) % 3 = 2, and
    // ArrowRight on the last gives (3 + 3) % 3 = 0. Another key finds undefined and is left alone.
    const next = { ArrowRight: current + 1, ArrowLeft: current - 1, Home: 0, End: -1 }[event.key]
    if (next === undefined) return
    event.preventDefault()
    const index = (next + options.length) % options.length
    onChange(options[index]!.value)
    // The buttons stand in the order of `options`, so the index fits both.
    event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')[index]?.focus()
  }
  return (
    <div className="quobrix-dashboard-tabs" role="tablist" aria-label={label} onKeyDown={moveChoice}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          role="tab"
          className="quobrix-dashboard-tab"
          data-state={option.value === value ? 'active' : 'inactive'}
          aria-selected={option.value === value}
          tabIndex={option.value === value ? 0 : -1}
          onClick={() => onChange(option.value)}
        >
          {option.label}
          {option.count !== undefined && <span>{option.count}</span>}
        </button>
      ))}
    </div>
  )
}
