/**
 * Reported in the manifest as catalogVersion; the fingerprint is computed without it.
 */
export const CATALOG_VERSION = '2.41'
