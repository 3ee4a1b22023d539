/** `npm run shot -- PAGE FILE SCENE` saves a screenshot of a page of the real client. */
import { sceneCalled } from './backend/scenes.ts';
import { takePicture } from './client.ts';

const [page = 'network', file = `build/${page}.png`, scene = 'account'] = process.argv.slice(2);
await takePicture(page, file, sceneCalled(scene));
console.log(file);
process.exit();
