import { svelte } from '@sveltejs/vite-plugin-svelte'
import { defineConfig } from 'vitest/config'
import { licenses } from './licenses.ts'

export default defineConfig({
  publicDir: 'static',
  cacheDir: '../node_modules/.vite',
  server: { fs: { allow: ['..'] } },
  plugins: [svelte({ compilerOptions: { runes: true } }), licenses()],
  build: {
    outDir: 'build',
    emptyOutDir: true,
    target: 'safari17',
    assetsDir: 'app',
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 500, // KB: editors for code, which are only loaded when they are opened
    // Warnings without consequences: the compiler of components puts hints in places where the bundler ignores them,
    // and the text shaper contains a part for Node.
    rollupOptions: {
      onwarn: (warning, warn) => {
        if (warning.code !== 'INVALID_ANNOTATION' && !warning.message.includes('harfbuzz.js')) warn(warning)
      },
    },
  },
  test: { include: ['src/**/*.test.ts', 'fonts/*.test.mjs'], testTimeout: 60000 },
})
