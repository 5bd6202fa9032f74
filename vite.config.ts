import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export const resolve = { alias: { '@': fileURLToPath(new URL('./studio', import.meta.url)) } }

export default defineConfig({
  root: 'studio',
  resolve,
  plugins: [react()],
  build: { outDir: 'dist', emptyOutDir: true, target: 'es2023' },
  worker: { format: 'es' },
})
