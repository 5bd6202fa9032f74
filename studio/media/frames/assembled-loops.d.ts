/**
 * Lets TypeScript import a `.wat` file as an array of bytes.
 */
declare module '*.wat' {
  const code: Uint8Array<ArrayBuffer>
  export default code
}
