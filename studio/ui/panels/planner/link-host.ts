/** Undefined for a link that leads nowhere, which is then plain text. */
export function linkHost(url: string | undefined): string | undefined {
  return url !== undefined && URL.canParse(url) ? new URL(url).host : undefined
}
