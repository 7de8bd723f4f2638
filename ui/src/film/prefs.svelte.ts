export { Pref } from '../kit/prefs.svelte'
