import './kit/tokens.css'
import './kit/kit.css'
import './native/native'
import { mount } from 'svelte'
import App from './App.svelte'

mount(App, { target: document.body })
