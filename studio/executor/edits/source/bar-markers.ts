/** What the marker on the first beat of a bar is called. */
export function barLabel(bar: number): string {
  return `Bar ${bar}`
}

export function isBarLabel(label: string | undefined): boolean {
  return /^Bar \d+$/.test(label ?? '')
}
