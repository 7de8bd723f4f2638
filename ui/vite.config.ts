import { svelte } from '@sveltejs/vite-plugin-svelte'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  publicDir: 'static',
  cacheDir: '../node_modules/.vite',
  server: { fs: { allow: ['..'] } },
  plugins: [svelte({ compilerOptions: { runes: true } })],
  build: {
    outDir: 'build', emptyOutDir: true, target: 'safari17', assetsDir: 'app', modulePreload: { polyfill: false }, chunkSizeWarningLimit: 300,
    // The compiler of components puts notes for the bundler where it doesn't look for them.
    rollupOptions: { onwarn: (warning, warn) => { if (warning.code !== 'INVALID_ANNOTATION') warn(warning) } },
  },
  test: { include: ['src/**/*.test.ts'] },
})
