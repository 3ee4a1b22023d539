import listUrl from '../../../../assets/public_suffix_list.dat?url';
import { parsePublicSuffixList } from './engine/publicSuffixList.ts';
import { fetchAsset, loadOnce } from './loadOnce.ts';

export const loadPublicSuffixList = loadOnce(async () => {
  const response = await fetchAsset(listUrl);
  return parsePublicSuffixList(await response.text());
});
