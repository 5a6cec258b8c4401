import { appProviders } from '../app.providers.ts';

export default appProviders;
