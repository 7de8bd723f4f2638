import './kit/tokens.css'
import './kit/kit.css'
import { keepUnfinished } from './kit/fields/unfinished'
import { mendPresses } from './kit/floating/presses'
import { host } from './native/native'
import { mount } from 'svelte'
import App from './App.svelte'

if (host.picture) document.documentElement.dataset.beneath = ''
mendPresses()
keepUnfinished()
mount(App, { target: document.body })
