import listUrl from '../../../../assets/public_suffix_list.dat?url';
import { fetchAsset, loadOnce } from '../loadOnce.ts';
import { parsePublicSuffixList } from './engine/publicSuffixList.ts';

export const loadPublicSuffixList = loadOnce(async () => {
  const response = await fetchAsset(listUrl);
  return parsePublicSuffixList(await response.text());
});
