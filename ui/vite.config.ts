import { svelte } from '@sveltejs/vite-plugin-svelte'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  publicDir: 'static',
  cacheDir: '../node_modules/.vite',
  server: { fs: { allow: ['..'] } },
  plugins: [svelte({ compilerOptions: { runes: true } })],
  build: { outDir: 'build', emptyOutDir: true, target: 'safari17', assetsDir: 'app', modulePreload: { polyfill: false }, chunkSizeWarningLimit: 300 },
  test: { include: ['src/**/*.test.ts'] },
})
