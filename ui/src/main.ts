import './kit/tokens.css'
import './kit/kit.css'
import { host } from './native/native'
import { mount } from 'svelte'
import App from './App.svelte'

if (host.picture) document.documentElement.dataset.beneath = ''
mount(App, { target: document.body })
